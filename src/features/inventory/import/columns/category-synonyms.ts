/** Synonyms of the platform's categories. On a tie the earlier one wins. */
export const CATEGORY_SYNONYMS: readonly (readonly [category: string, synonyms: readonly string[]])[] = [
  // Before those of people's food and children's toys.
  ['Pet Supplies', 'dog food, cat food, bird food, fish food, dog toys, cat toys'],
  [
    'Electronics',
    'electronics, electronic, tv, tvs, television, televisions, monitor, monitors, display, displays, home theater, projector, projectors',
  ],
  [
    'Smartphones',
    'smartphone, smartphones, phone, phones, mobile, mobiles, mobile phone, mobile phones, cell phone, cell phones, iphone, android',
  ],
  ['Tablets', 'tablet, ipad, tab'],
  ['Laptops', 'laptop, laptops, notebook, notebooks, macbook, ultrabook, chromebook'],
  [
    'Desktop Computers',
    'desktop, desktops, desktop computer, pc, pcs, computer, computers, workstation, imac',
  ],
  [
    'Audio & Headphones',
    'audio, headphone, headphones, earphone, earphones, earbuds, speaker, speakers, headset, headsets, soundbar',
  ],
  ['Gaming', 'gaming, games console, game console, video games, console, playstation, xbox, nintendo'],
  [
    'Smart Home',
    'smart home, home automation, smart devices, smart lighting, smart plug, alexa, google home',
  ],
  [
    'Cameras & Photography',
    'camera, cameras, photography, photo, lens, lenses, tripod, tripods, dslr, gopro, canon, nikon',
  ],
  [
    'Wearables',
    'wearable, wearables, smartwatch, smartwatches, smart watch, smart watches, fitness tracker, fitness band, fitbit',
  ],
  [
    'Accessories & Cables',
    'cable, cables, charger, chargers, adapter, adapters, power bank, power banks, phone case, phone cases, phone accessories, computer accessories',
  ],
  // "Kids' shoes" and "Men's perfumes" are no clothes.
  ['Shoes & Footwear', 'shoes'],
  ['Bags & Accessories', 'bags, handbags'],
  ['Books', 'books'],
  ['Toys & Games', 'toys'],
  ['Jewelry & Watches', 'watches, jewelry, jewellery'],
  ['Cosmetics & Fragrances', 'makeup, make up, perfume, perfumes'],
  ["Men's Clothing", 'mens clothing, men clothing, mens wear, menswear, men, mens, male clothing'],
  [
    "Women's Clothing",
    'womens clothing, women clothing, womens wear, womenswear, women, womens, ladies, female clothing',
  ],
  [
    "Children's Clothing",
    'childrens clothing, children clothing, kids clothing, kids clothes, kids wear, kidswear, baby clothes, boys, girls, kids, children',
  ],
  [
    'Shoes & Footwear',
    'shoe, shoes, footwear, sneaker, sneakers, boot, boots, sandal, sandals, heels, slippers, trainers',
  ],
  [
    'Bags & Accessories',
    'bag, bags, handbag, handbags, backpack, backpacks, purse, purses, wallet, wallets, belt, belts',
  ],
  [
    'Furniture',
    'furniture, sofa, sofas, couch, chair, chairs, table, tables, bed, beds, wardrobe, cabinet, shelf',
  ],
  [
    'Home Decor',
    'home decor, decor, decoration, decorations, home, interior, curtains, rug, rugs, vase, candles, wall art',
  ],
  [
    'Kitchen & Dining',
    'kitchen, kitchenware, dining, cookware, tableware, cutlery, crockery, utensils, pots, pans, bakeware, teaware, teapots, tea accessories, coffee accessories',
  ],
  [
    'Bedding & Bath',
    'bedding, bath, bathroom, towel, towels, linen, linens, bed sheets, sheets, pillow, pillows, duvet, mattress',
  ],
  ['Garden & Outdoor', 'garden, outdoor, gardening, patio, lawn, plants'],
  [
    'Appliances',
    'appliance, appliances, home appliances, fridge, refrigerator, freezer, washing machine, microwave, oven, cooker, blender, kettle',
  ],
  [
    'Cleaning & Household',
    'cleaning, household, cleaning supplies, detergent, detergents, laundry, cleaner, cleaners, mop, broom',
  ],
  ['Skincare', 'skincare, skin care, moisturizer, lotion, lotions, sunscreen, serum, face cream, cleanser'],
  [
    'Cosmetics & Fragrances',
    'cosmetic, cosmetics, makeup, make up, beauty, fragrance, fragrances, perfume, perfumes, cologne, lipstick',
  ],
  [
    'Personal Care',
    'personal care, toiletries, hygiene, grooming, shaving, deodorant, soap, toothpaste, oral care',
  ],
  [
    'Health & Wellness',
    'health, wellness, vitamin, vitamins, supplement, supplements, nutrition, protein, herbal',
  ],
  [
    'Pharmacy & Medical',
    'pharmacy, medical, medicine, medicines, drug, drugs, first aid, medication, medical supplies',
  ],
  ['Food & Groceries', 'food, foods, grocery, groceries, cereals, rice, flour, pasta, canned food, spices'],
  ['Beverages', 'beverage, beverages, drink, drinks, soda, sodas, juice, juices, water, coffee, tea'],
  [
    'Snacks & Confectionery',
    'snack, snacks, confectionery, candy, candies, sweets, chocolate, chocolates, crisps, chips, biscuits, cookies',
  ],
  ['Fresh Produce', 'produce, fresh produce, fruit, fruits, vegetable, vegetables, greens, fresh'],
  ['Books', 'book, books, novel, novels, textbook, textbooks, magazine, magazines, comics'],
  ['Movies & Music', 'movies, music, dvd, cd, vinyl, blu-ray, media'],
  ['Stationery', 'stationery, stationary, paper, pens, notebooks'],
  [
    'Sports Equipment',
    'sport, sports, sports equipment, sporting goods, fitness, gym, exercise, football, basketball, cycling, yoga',
  ],
  ['Toys & Games', 'toy, toys, game, games, board games, puzzle, puzzles, lego, dolls'],
  ['Hobbies & Crafts', 'hobby, hobbies, craft, crafts, art supplies, sewing, knitting, painting, models'],
  ['Outdoor & Camping', 'outdoor, camping, camp, tent, hiking, survival, backpacking'],
  [
    'Car Accessories',
    'car, cars, car accessories, auto, automotive, vehicle, car parts, auto parts, tyres, tires, motor',
  ],
  ['Tools & Hardware', 'tool, tools, hardware, power tools, hand tools, drill, drills, screws, nails'],
  [
    'Building Materials',
    'building, building materials, construction, cement, timber, lumber, paint, tiles, plumbing, roofing',
  ],
  ['Baby & Maternity', 'baby, babies, maternity, infant, diapers, nappies, stroller, baby care, pregnancy'],
  [
    'School Supplies',
    'school, school supplies, back to school, school bags, exercise books, pencil, pencils, crayons',
  ],
  ['Pet Supplies', 'pet, pets, pet supplies, dog, cat, animal, pet food, pet toys'],
  [
    'Office Equipment',
    'office, office equipment, printer, printers, scanner, scanners, shredder, photocopier, toner, ink',
  ],
  ['Office Furniture', 'office furniture, office chair, office chairs, desk, desks, filing cabinet'],
  [
    'Jewelry & Watches',
    'jewelry, jewellery, watch, watches, ring, rings, necklace, necklaces, earrings, bracelet, bracelets',
  ],
  ['Musical Instruments', 'music, instruments, musical, guitar, piano, drums, violin'],
  [
    'Party & Event Supplies',
    'party, party supplies, event, events, balloon, balloons, decorations, birthday, wedding',
  ],
  ['Seasonal & Holiday', 'seasonal, holiday, holidays, christmas, easter, halloween, valentine'],
  ['Gifts & Presents', 'gift, gifts, present, presents, gift set, gift sets, hamper, hampers, souvenirs'],
  ['Luggage & Travel', 'luggage, travel, suitcase, suitcases, travel bag, travel bags, trolley'],
  [
    'Safety & Security',
    'safety, security, cctv, alarm, alarms, lock, locks, fire extinguisher, protective gear, ppe',
  ],
  // All trades have some.
  ['Accessories & Cables', 'accessory, accessories'],
  ['General', 'general, misc, miscellaneous, other, others, uncategorized'],
].map(([category = '', synonyms = '']) => [category, synonyms.split(', ')])
