-- What a new store's specification templates are made of: a template for each category, with the fields of its family.

create table app.specification_families (
  family text primary key,
  template_name text not null
);

create table app.platform_categories (
  position integer generated always as identity,
  name text primary key,
  family text not null references app.specification_families
);

create table app.starter_fields (
  family text not null references app.specification_families,
  display_order integer not null,
  field_name text not null,
  field_label text not null,
  field_type text not null,
  is_required boolean not null,
  field_group text not null,
  options text[] not null,
  primary key (family, display_order)
);

-- Fields whose value carries a unit, in every family unless one is named.
create table app.unit_hints (
  field_name text not null,
  family text references app.specification_families,
  hint text not null
);

insert into app.specification_families (family, template_name) values
  ('electronics', 'Electronics Spec'),
  ('fashion', 'Apparel Spec'),
  ('jewelry', 'Jewelry & Artisan Spec'),
  ('home', 'Home & Living Spec'),
  ('appliances', 'Appliance Spec'),
  ('beauty', 'Beauty & Personal Care Spec'),
  ('health', 'Health & Baby Spec'),
  ('food', 'Food & Beverage Spec'),
  ('media', 'Books, Media & Stationery Spec'),
  ('sports', 'Sports & Outdoor Spec'),
  ('toys', 'Toys, Crafts & Gifts Spec'),
  ('automotive', 'Automotive Spec'),
  ('tools', 'Tools & Industrial Spec'),
  ('pet', 'Pet Supplies Spec'),
  ('general', 'General Product Spec');

-- In the order in which the platform lists them.
insert into app.platform_categories (name, family) values
  ('General', 'general'),
  ('Electronics', 'electronics'),
  ('Smartphones', 'electronics'),
  ('Tablets', 'electronics'),
  ('Laptops', 'electronics'),
  ('Desktop Computers', 'electronics'),
  ('Computer Components', 'electronics'),
  ('Networking', 'electronics'),
  ('Audio & Headphones', 'electronics'),
  ('Gaming', 'electronics'),
  ('Smart Home', 'electronics'),
  ('Cameras & Photography', 'electronics'),
  ('Drones & RC', 'electronics'),
  ('Wearables', 'electronics'),
  ('Accessories & Cables', 'electronics'),
  ('Software & Digital', 'electronics'),
  ('Men''s Clothing', 'fashion'),
  ('Women''s Clothing', 'fashion'),
  ('Children''s Clothing', 'fashion'),
  ('Shoes & Footwear', 'fashion'),
  ('Bags & Accessories', 'fashion'),
  ('Watches & Eyewear', 'fashion'),
  ('Activewear & Sportswear', 'fashion'),
  ('Furniture', 'home'),
  ('Home Decor', 'home'),
  ('Mirrors', 'home'),
  ('Lighting', 'home'),
  ('Kitchen & Dining', 'home'),
  ('Bedding & Bath', 'home'),
  ('Storage & Organization', 'home'),
  ('Garden & Outdoor', 'sports'),
  ('Appliances', 'appliances'),
  ('Cleaning & Household', 'appliances'),
  ('Skincare', 'beauty'),
  ('Cosmetics & Fragrances', 'beauty'),
  ('Hair Care', 'beauty'),
  ('Personal Care', 'beauty'),
  ('Health & Wellness', 'health'),
  ('Pharmacy & Medical', 'health'),
  ('Sexual Wellness', 'beauty'),
  ('Food & Groceries', 'food'),
  ('Beverages', 'food'),
  ('Alcohol & Spirits', 'food'),
  ('Snacks & Confectionery', 'food'),
  ('Fresh Produce', 'food'),
  ('Bakery', 'food'),
  ('Books', 'media'),
  ('Movies & Music', 'media'),
  ('Stationery', 'media'),
  ('Art & Collectibles', 'jewelry'),
  ('Sports Equipment', 'sports'),
  ('Toys & Games', 'toys'),
  ('Hobbies & Crafts', 'toys'),
  ('Outdoor & Camping', 'sports'),
  ('Automotive Parts', 'automotive'),
  ('Car Accessories', 'automotive'),
  ('Motorcycle & Powersports', 'automotive'),
  ('Tools & Hardware', 'tools'),
  ('Building Materials', 'tools'),
  ('Industrial & Scientific', 'tools'),
  ('Agriculture & Farming', 'tools'),
  ('Baby & Maternity', 'health'),
  ('School Supplies', 'media'),
  ('Pet Supplies', 'pet'),
  ('Office Equipment', 'media'),
  ('Office Furniture', 'home'),
  ('Office Supplies', 'media'),
  ('Jewelry & Watches', 'jewelry'),
  ('Musical Instruments', 'electronics'),
  ('Party & Event Supplies', 'toys'),
  ('Seasonal & Holiday', 'toys'),
  ('Gifts & Presents', 'toys'),
  ('Luggage & Travel', 'fashion'),
  ('Safety & Security', 'tools'),
  ('Handmade & Artisan', 'jewelry'),
  ('Services', 'general');

insert into app.starter_fields (family, display_order, field_name, field_label, field_type, is_required, field_group, options) values
  ('electronics', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('electronics', 2, 'model', 'Model', 'text', true, 'Basic Info', '{}'),
  ('electronics', 3, 'color', 'Colour', 'text', false, 'Basic Info', '{}'),
  ('electronics', 4, 'processor', 'Processor / Chipset', 'text', false, 'Performance', '{}'),
  ('electronics', 5, 'memory_ram', 'Memory / RAM', 'text', false, 'Performance', '{}'),
  ('electronics', 6, 'storage_capacity', 'Storage', 'text', false, 'Performance', '{}'),
  ('electronics', 7, 'display_size', 'Display Size', 'text', false, 'Display', '{}'),
  ('electronics', 8, 'display_resolution', 'Resolution', 'text', false, 'Display', '{}'),
  ('electronics', 9, 'connectivity_options', 'Connectivity', 'multiselect', false, 'Connectivity', '{Wi-Fi,Bluetooth,Ethernet,5G,"4G LTE",NFC,USB-C,HDMI}'),
  ('electronics', 10, 'ports', 'Ports', 'multiselect', false, 'Connectivity', '{USB-C,USB-A,HDMI,"Audio Jack","SD Card",Ethernet}'),
  ('electronics', 11, 'battery', 'Battery / Power', 'text', false, 'Power', '{}'),
  ('electronics', 12, 'operating_system', 'Operating System', 'text', false, 'Software', '{}'),
  ('electronics', 13, 'in_the_box', 'In the Box', 'textarea', false, 'Package', '{}'),
  ('electronics', 14, 'compatibility', 'Compatibility', 'text', false, 'Package', '{}'),
  ('electronics', 15, 'dimensions', 'Dimensions (W×H×D)', 'dimensions', false, 'Physical', '{}'),
  ('electronics', 16, 'weight', 'Weight', 'weight', false, 'Physical', '{}'),
  ('electronics', 17, 'warranty_period', 'Warranty', 'text', false, 'Warranty', '{}'),
  ('electronics', 18, 'certifications', 'Certifications', 'multiselect', false, 'Warranty', '{CE,FCC,RoHS,"Energy Star"}'),
  ('fashion', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('fashion', 2, 'gender', 'Gender', 'select', false, 'Basic Info', '{Men,Women,Unisex,Children,Baby}'),
  ('fashion', 3, 'material', 'Material / Fabric', 'text', false, 'Materials', '{}'),
  ('fashion', 4, 'material_composition', 'Composition', 'text', false, 'Materials', '{}'),
  ('fashion', 5, 'available_sizes', 'Available Sizes', 'multiselect', true, 'Sizing', '{XS,S,M,L,XL,XXL,"One Size"}'),
  ('fashion', 6, 'fit', 'Fit', 'select', false, 'Sizing', '{Slim,Regular,Relaxed,Oversized,Athletic}'),
  ('fashion', 7, 'available_colors', 'Colours', 'multiselect', false, 'Colours', '{Black,White,Grey,Navy,Blue,Red,Green,Beige,Brown,Pink}'),
  ('fashion', 8, 'pattern', 'Pattern', 'select', false, 'Colours', '{Solid,Striped,Checked,Printed,Floral}'),
  ('fashion', 9, 'season', 'Season', 'multiselect', false, 'Style', '{Spring,Summer,Autumn,Winter,"All Season"}'),
  ('fashion', 10, 'occasion', 'Occasion', 'multiselect', false, 'Style', '{Casual,Formal,Work,Sports,Party}'),
  ('fashion', 11, 'care_instructions', 'Care Instructions', 'textarea', false, 'Care', '{}'),
  ('fashion', 12, 'country_of_origin', 'Country of Origin', 'text', false, 'Origin', '{}'),
  ('jewelry', 1, 'brand', 'Brand / Maker', 'text', true, 'Basic Info', '{}'),
  ('jewelry', 2, 'material', 'Primary Material', 'select', false, 'Materials', '{Gold,Silver,Platinum,"Stainless Steel",Brass,Wood,Ceramic,Mixed}'),
  ('jewelry', 3, 'purity', 'Purity / Karat', 'text', false, 'Materials', '{}'),
  ('jewelry', 4, 'gemstone', 'Gemstone', 'text', false, 'Materials', '{}'),
  ('jewelry', 5, 'color', 'Colour / Finish', 'text', false, 'Appearance', '{}'),
  ('jewelry', 6, 'dimensions', 'Dimensions / Size', 'dimensions', false, 'Physical', '{}'),
  ('jewelry', 7, 'weight', 'Weight', 'weight', false, 'Physical', '{}'),
  ('jewelry', 8, 'handmade', 'Handmade', 'boolean', false, 'Craft', '{}'),
  ('jewelry', 9, 'care_instructions', 'Care Instructions', 'textarea', false, 'Care', '{}'),
  ('jewelry', 10, 'country_of_origin', 'Country of Origin', 'text', false, 'Origin', '{}'),
  ('home', 1, 'brand', 'Brand', 'text', false, 'Basic Info', '{}'),
  ('home', 2, 'material', 'Primary Material', 'select', false, 'Materials', '{Wood,Metal,Glass,Plastic,Fabric,Ceramic,Rattan,Stone}'),
  ('home', 3, 'color', 'Colour', 'text', true, 'Finish', '{}'),
  ('home', 4, 'finish', 'Finish', 'select', false, 'Finish', '{Matte,Glossy,Satin,Natural,Painted}'),
  ('home', 5, 'style', 'Style', 'select', false, 'Design', '{Modern,Traditional,Contemporary,Rustic,Industrial,Scandinavian}'),
  ('home', 6, 'dimensions', 'Dimensions (W×H×D)', 'dimensions', true, 'Dimensions', '{}'),
  ('home', 7, 'weight', 'Weight', 'weight', false, 'Physical', '{}'),
  ('home', 8, 'suitable_rooms', 'Suitable Rooms', 'multiselect', false, 'Usage', '{"Living Room",Bedroom,Kitchen,"Dining Room",Bathroom,Office,Outdoor}'),
  ('home', 9, 'assembly_required', 'Assembly Required', 'boolean', false, 'Assembly', '{}'),
  ('home', 10, 'capacity', 'Capacity', 'text', false, 'Features', '{}'),
  ('home', 11, 'care_instructions', 'Care Instructions', 'textarea', false, 'Care', '{}'),
  ('home', 12, 'warranty_period', 'Warranty', 'text', false, 'Warranty', '{}'),
  ('appliances', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('appliances', 2, 'model', 'Model', 'text', false, 'Basic Info', '{}'),
  ('appliances', 3, 'color', 'Colour', 'text', false, 'Basic Info', '{}'),
  ('appliances', 4, 'power_rating', 'Power Rating (W)', 'text', false, 'Power', '{}'),
  ('appliances', 5, 'voltage', 'Voltage', 'text', false, 'Power', '{}'),
  ('appliances', 6, 'energy_rating', 'Energy Rating', 'select', false, 'Power', '{A+++,A++,A+,A,B,C}'),
  ('appliances', 7, 'capacity', 'Capacity', 'text', false, 'Capacity', '{}'),
  ('appliances', 8, 'key_features', 'Key Features', 'multiselect', false, 'Features', '{Timer,"Auto Shut-off","Digital Display","Remote Control","Smart / App","Child Lock"}'),
  ('appliances', 9, 'dimensions', 'Dimensions (W×H×D)', 'dimensions', false, 'Physical', '{}'),
  ('appliances', 10, 'weight', 'Weight', 'weight', false, 'Physical', '{}'),
  ('appliances', 11, 'warranty_period', 'Warranty', 'text', false, 'Warranty', '{}'),
  ('beauty', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('beauty', 2, 'product_form', 'Form', 'select', false, 'Basic Info', '{Cream,Serum,Lotion,Gel,Oil,Powder,Spray,Bar,Liquid}'),
  ('beauty', 3, 'volume_size', 'Volume / Size', 'text', false, 'Basic Info', '{}'),
  ('beauty', 4, 'skin_hair_type', 'Skin / Hair Type', 'multiselect', false, 'Suitability', '{All,Dry,Oily,Combination,Sensitive,Normal,Fine,Curly,Coloured}'),
  ('beauty', 5, 'concerns', 'Concerns Addressed', 'multiselect', false, 'Suitability', '{Hydration,Anti-ageing,Brightening,Acne,Frizz,Volume,Soothing}'),
  ('beauty', 6, 'key_ingredients', 'Key Ingredients', 'textarea', false, 'Formula', '{}'),
  ('beauty', 7, 'fragrance', 'Fragrance', 'text', false, 'Formula', '{}'),
  ('beauty', 8, 'cruelty_free', 'Cruelty-Free', 'boolean', false, 'Ethics', '{}'),
  ('beauty', 9, 'vegan', 'Vegan', 'boolean', false, 'Ethics', '{}'),
  ('beauty', 10, 'application', 'How to Use', 'textarea', false, 'Usage', '{}'),
  ('beauty', 11, 'shelf_life', 'Shelf Life / PAO', 'text', false, 'Storage', '{}'),
  ('health', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('health', 2, 'product_type', 'Type', 'text', false, 'Basic Info', '{}'),
  ('health', 3, 'form', 'Form', 'select', false, 'Basic Info', '{Tablet,Capsule,Liquid,Powder,Cream,Device,Other}'),
  ('health', 4, 'quantity', 'Quantity / Pack Size', 'text', false, 'Basic Info', '{}'),
  ('health', 5, 'key_ingredients', 'Key Ingredients / Actives', 'textarea', false, 'Formula', '{}'),
  ('health', 6, 'suitable_for', 'Suitable For', 'multiselect', false, 'Suitability', '{Adults,Children,Babies,Elderly,Pregnancy}'),
  ('health', 7, 'directions', 'Directions for Use', 'textarea', false, 'Usage', '{}'),
  ('health', 8, 'warnings', 'Warnings', 'textarea', false, 'Safety', '{}'),
  ('health', 9, 'storage', 'Storage', 'text', false, 'Storage', '{}'),
  ('health', 10, 'expiry', 'Expiry / Best Before', 'text', false, 'Storage', '{}'),
  ('health', 11, 'country_of_origin', 'Country of Origin', 'text', false, 'Origin', '{}'),
  ('food', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('food', 2, 'net_weight', 'Net Weight / Volume', 'text', false, 'Basic Info', '{}'),
  ('food', 3, 'ingredients', 'Ingredients', 'textarea', false, 'Composition', '{}'),
  ('food', 4, 'allergens', 'Allergens', 'multiselect', false, 'Composition', '{Gluten,Nuts,Peanuts,Dairy,Eggs,Soy,Fish,Shellfish,Sesame}'),
  ('food', 5, 'dietary', 'Dietary', 'multiselect', false, 'Composition', '{Vegan,Vegetarian,Halal,Kosher,Gluten-Free,Sugar-Free,Organic}'),
  ('food', 6, 'nutrition', 'Nutrition (per serving)', 'json', false, 'Nutrition', '{}'),
  ('food', 7, 'storage', 'Storage', 'select', false, 'Storage', '{Ambient,Refrigerated,Frozen}'),
  ('food', 8, 'shelf_life', 'Shelf Life / Best Before', 'text', false, 'Storage', '{}'),
  ('food', 9, 'country_of_origin', 'Country of Origin', 'text', false, 'Origin', '{}'),
  ('media', 1, 'brand', 'Brand / Publisher', 'text', false, 'Basic Info', '{}'),
  ('media', 2, 'title_author', 'Title / Author / Artist', 'text', false, 'Basic Info', '{}'),
  ('media', 3, 'format', 'Format', 'select', false, 'Basic Info', '{Paperback,Hardcover,eBook,CD,Vinyl,DVD,Blu-ray,Digital}'),
  ('media', 4, 'language', 'Language', 'text', false, 'Details', '{}'),
  ('media', 5, 'isbn_barcode', 'ISBN / Barcode', 'text', false, 'Details', '{}'),
  ('media', 6, 'pages_runtime', 'Pages / Runtime', 'text', false, 'Details', '{}'),
  ('media', 7, 'genre', 'Genre / Subject', 'text', false, 'Details', '{}'),
  ('media', 8, 'age_rating', 'Age Rating', 'text', false, 'Details', '{}'),
  ('media', 9, 'material', 'Material', 'text', false, 'Physical', '{}'),
  ('media', 10, 'dimensions', 'Dimensions', 'dimensions', false, 'Physical', '{}'),
  ('sports', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('sports', 2, 'sport_activity', 'Sport / Activity', 'text', false, 'Basic Info', '{}'),
  ('sports', 3, 'material', 'Material', 'text', false, 'Materials', '{}'),
  ('sports', 4, 'size', 'Size', 'text', false, 'Sizing', '{}'),
  ('sports', 5, 'available_colors', 'Colours', 'multiselect', false, 'Colours', '{Black,White,Blue,Red,Green,Grey,Orange}'),
  ('sports', 6, 'skill_level', 'Skill Level', 'select', false, 'Suitability', '{Beginner,Intermediate,Advanced,Professional}'),
  ('sports', 7, 'weight_capacity', 'Weight / Load Capacity', 'text', false, 'Specifications', '{}'),
  ('sports', 8, 'key_features', 'Key Features', 'multiselect', false, 'Features', '{Waterproof,Adjustable,Foldable,Lightweight,"UV Protection"}'),
  ('sports', 9, 'dimensions', 'Dimensions', 'dimensions', false, 'Physical', '{}'),
  ('sports', 10, 'warranty_period', 'Warranty', 'text', false, 'Warranty', '{}'),
  ('toys', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('toys', 2, 'age_range', 'Age Range', 'select', false, 'Suitability', '{0-2,3-5,6-8,9-12,13+,Adult}'),
  ('toys', 3, 'material', 'Material', 'text', false, 'Materials', '{}'),
  ('toys', 4, 'theme_character', 'Theme / Character', 'text', false, 'Details', '{}'),
  ('toys', 5, 'pieces', 'Number of Pieces', 'number', false, 'Details', '{}'),
  ('toys', 6, 'batteries_required', 'Batteries Required', 'boolean', false, 'Details', '{}'),
  ('toys', 7, 'safety_warnings', 'Safety Warnings', 'textarea', false, 'Safety', '{}'),
  ('toys', 8, 'skills_developed', 'Skills Developed', 'multiselect', false, 'Features', '{"Motor Skills",Creativity,"Problem Solving",Social,Educational}'),
  ('toys', 9, 'dimensions', 'Dimensions', 'dimensions', false, 'Physical', '{}'),
  ('automotive', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('automotive', 2, 'part_number', 'Part / SKU Number', 'text', false, 'Basic Info', '{}'),
  ('automotive', 3, 'fitment', 'Compatible Vehicles / Fitment', 'textarea', false, 'Fitment', '{}'),
  ('automotive', 4, 'position', 'Position', 'select', false, 'Fitment', '{Front,Rear,Left,Right,Interior,Exterior,Universal}'),
  ('automotive', 5, 'material', 'Material', 'text', false, 'Materials', '{}'),
  ('automotive', 6, 'color', 'Colour / Finish', 'text', false, 'Appearance', '{}'),
  ('automotive', 7, 'dimensions', 'Dimensions', 'dimensions', false, 'Physical', '{}'),
  ('automotive', 8, 'weight', 'Weight', 'weight', false, 'Physical', '{}'),
  ('automotive', 9, 'warranty_period', 'Warranty', 'text', false, 'Warranty', '{}'),
  ('tools', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('tools', 2, 'model', 'Model', 'text', false, 'Basic Info', '{}'),
  ('tools', 3, 'power_source', 'Power Source', 'select', false, 'Power', '{"Corded Electric","Cordless / Battery",Petrol,Manual,Pneumatic}'),
  ('tools', 4, 'power_rating', 'Power / Voltage', 'text', false, 'Power', '{}'),
  ('tools', 5, 'material', 'Material', 'text', false, 'Materials', '{}'),
  ('tools', 6, 'key_specs', 'Key Specifications', 'textarea', false, 'Specifications', '{}'),
  ('tools', 7, 'included_accessories', 'Included Accessories', 'textarea', false, 'Package', '{}'),
  ('tools', 8, 'safety_features', 'Safety Features', 'multiselect', false, 'Safety', '{"Blade Guard","Auto Stop",Insulated,Anti-vibration}'),
  ('tools', 9, 'dimensions', 'Dimensions', 'dimensions', false, 'Physical', '{}'),
  ('tools', 10, 'weight', 'Weight', 'weight', false, 'Physical', '{}'),
  ('tools', 11, 'warranty_period', 'Warranty', 'text', false, 'Warranty', '{}'),
  ('pet', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('pet', 2, 'pet_type', 'Pet Type', 'multiselect', false, 'Suitability', '{Dog,Cat,Bird,Fish,"Small Animal",Reptile}'),
  ('pet', 3, 'life_stage', 'Life Stage', 'select', false, 'Suitability', '{"Puppy / Kitten",Adult,Senior,All}'),
  ('pet', 4, 'size_breed', 'Size / Breed', 'text', false, 'Suitability', '{}'),
  ('pet', 5, 'material_ingredients', 'Material / Ingredients', 'textarea', false, 'Composition', '{}'),
  ('pet', 6, 'net_weight', 'Net Weight / Size', 'text', false, 'Basic Info', '{}'),
  ('pet', 7, 'feeding_usage', 'Feeding / Usage Guide', 'textarea', false, 'Usage', '{}'),
  ('pet', 8, 'storage', 'Storage', 'text', false, 'Storage', '{}'),
  ('general', 1, 'brand', 'Brand', 'text', true, 'Basic Info', '{}'),
  ('general', 2, 'model_number', 'Model Number', 'text', false, 'Basic Info', '{}'),
  ('general', 3, 'color', 'Colour', 'text', false, 'Appearance', '{}'),
  ('general', 4, 'material', 'Material', 'text', false, 'Materials', '{}'),
  ('general', 5, 'dimensions', 'Dimensions (W×H×D)', 'dimensions', false, 'Dimensions', '{}'),
  ('general', 6, 'weight', 'Weight', 'weight', false, 'Physical', '{}'),
  ('general', 7, 'key_features', 'Key Features', 'textarea', false, 'Features', '{}'),
  ('general', 8, 'usage_instructions', 'Usage Instructions', 'textarea', false, 'Instructions', '{}'),
  ('general', 9, 'country_of_origin', 'Country of Origin', 'text', false, 'Origin', '{}'),
  ('general', 10, 'warranty_period', 'Warranty', 'text', false, 'Warranty', '{}');

insert into app.unit_hints (field_name, family, hint) values
  ('dimensions', null, 'Width × Height × Depth, including the unit — e.g. "30 x 20 x 5 cm".'),
  ('weight', null, 'Include the unit — e.g. "1.2 kg" or "450 g".'),
  ('net_weight', null, 'Include the unit — e.g. "500 ml", "2 L" or "250 g".'),
  ('volume_size', null, 'Include the unit — e.g. "50 ml" or "1 L".'),
  ('battery', null, 'Include the unit — e.g. "5000 mAh" or "10 h".'),
  ('power_rating', null, 'Include the unit — e.g. "1500 W".'),
  ('storage_capacity', null, 'Include the unit — e.g. "128 GB" or "1 TB".'),
  ('memory_ram', null, 'Include the unit — e.g. "8 GB".'),
  ('display_size', null, 'Include the unit — e.g. "6.1-inch" or "55-inch".'),
  ('display_resolution', null, 'e.g. "2532 × 1170" or "3840 × 2160 (4K)".'),
  ('purity', null, 'e.g. "18K", "925 sterling".'),
  ('net_weight', 'pet', 'Include the unit — e.g. "2 kg".');

-- == keys and policies ==

-- == procedures ==

-- The platform's own rows: what a signed-out visitor sees, and what every new store starts with.
insert into categories (store_id, name)
select '00000000-0000-0000-0000-000000000001', name from app.platform_categories order by position;

create function app.category_family(category_name text) returns text language sql stable as $$
  select coalesce((select family from app.platform_categories where name = category_name), 'general')
$$;

/** Gives every category without one its starter template; returns how many were made. */
create function app.provision_spec_templates(store uuid) returns integer
language plpgsql set search_path = public as $$
declare
  template_count integer;
begin
  with bare_categories as (
    select c.id as category_id, c.name as category, f.family, f.template_name || ' — ' || c.name as name
    from categories c left join app.client_categories origin on origin.category_id = c.id
    join app.specification_families f on f.family = app.category_family(coalesce(origin.template_name, c.name))
    where c.store_id = store and origin.has_specification is not true
  ), templates as (
    insert into specification_templates (store_id, category_id, name, description, is_system_template)
    select store, category_id, name, 'Starter specification template for ' || category || ' products.', true
    from bare_categories b
    where not exists (select from specification_templates t where t.store_id = store and t.name = b.name)
    returning id, category_id
  ), fields as (
    insert into specification_fields (template_id, store_id, field_name, field_label, field_type, is_required,
      display_order, field_group, field_options, help_text)
    select t.id, store, s.field_name, s.field_label, s.field_type, s.is_required, s.display_order, s.field_group, to_jsonb(s.options),
      (select h.hint from app.unit_hints h where h.field_name = s.field_name and coalesce(h.family, s.family) = s.family
       order by h.family nulls last limit 1)
    from templates t join bare_categories b using (category_id) join app.starter_fields s using (family)
    order by t.id, s.display_order
  )
  select count(*) into template_count from templates;
  return template_count;
end $$;

create function provision_spec_templates(p_store_id uuid) returns integer
language plpgsql security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'manage_settings', 'manage_inventory');
  return app.provision_spec_templates(p_store_id);
end $$;
select app.callable('provision_spec_templates');
