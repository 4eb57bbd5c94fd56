-- The English names of countries, since stores keep the name of theirs and offers the codes.
create table app.country_names (
  name text primary key,
  code text not null
);

-- == keys and policies ==

-- == procedures ==

insert into app.country_names (name, code)
select trim(name), split_part(country, '=', 1)
from regexp_split_to_table($$
AD=andorra;AE=united arab emirates|uae;AF=afghanistan;AG=antigua and barbuda;AI=anguilla;AL=albania;AM=armenia;AO=angola;
AQ=antarctica;AR=argentina;AS=american samoa;AT=austria;AU=australia;AW=aruba;AX=åland islands|aland islands;AZ=azerbaijan;
BA=bosnia and herzegovina;BB=barbados;BD=bangladesh;BE=belgium;BF=burkina faso;BG=bulgaria;BH=bahrain;BI=burundi;BJ=benin;
BL=saint barthélemy;BM=bermuda;BN=brunei darussalam;BO=bolivia;BQ=bonaire, sint eustatius and saba;BR=brazil;BS=bahamas;
BT=bhutan;BV=bouvet island;BW=botswana;BY=belarus;BZ=belize;CA=canada;CC=cocos (keeling) islands;
CD=democratic republic of the congo;CF=central african republic;CG=republic of the congo|congo;CH=switzerland;
CI=cote d'ivoire|côte d'ivoire|ivory coast;CK=cook islands;CL=chile;CM=cameroon;CN=people's republic of china|china;
CO=colombia;CR=costa rica;CU=cuba;CV=cape verde;CW=curaçao;CX=christmas island;CY=cyprus;CZ=czech republic|czechia;DE=germany;
DJ=djibouti;DK=denmark;DM=dominica;DO=dominican republic;DZ=algeria;EC=ecuador;EE=estonia;EG=egypt;EH=western sahara;
ER=eritrea;ES=spain;ET=ethiopia;FI=finland;FJ=fiji;FK=falkland islands (malvinas);FM=micronesia, federated states of;
FO=faroe islands;FR=france;GA=gabon;GB=united kingdom|uk|great britain;GD=grenada;GE=georgia;GF=french guiana;GG=guernsey;
GH=ghana;GI=gibraltar;GL=greenland;GM=republic of the gambia|the gambia|gambia;GN=guinea;GP=guadeloupe;GQ=equatorial guinea;
GR=greece;GS=south georgia and the south sandwich islands;GT=guatemala;GU=guam;GW=guinea-bissau;GY=guyana;HK=hong kong;
HM=heard island and mcdonald islands;HN=honduras;HR=croatia;HT=haiti;HU=hungary;ID=indonesia;IE=ireland;IL=israel;
IM=isle of man;IN=india;IO=british indian ocean territory;IQ=iraq;IR=islamic republic of iran|iran;IS=iceland;IT=italy;
JE=jersey;JM=jamaica;JO=jordan;JP=japan;KE=kenya;KG=kyrgyzstan;KH=cambodia;KI=kiribati;KM=comoros;KN=saint kitts and nevis;
KP=north korea;KR=south korea|korea, republic of|republic of korea;KW=kuwait;KY=cayman islands;KZ=kazakhstan;
LA=lao people's democratic republic;LB=lebanon;LC=saint lucia;LI=liechtenstein;LK=sri lanka;LR=liberia;LS=lesotho;
LT=lithuania;LU=luxembourg;LV=latvia;LY=libya;MA=morocco;MC=monaco;MD=moldova, republic of;ME=montenegro;
MF=saint martin (french part);MG=madagascar;MH=marshall islands;MK=the republic of north macedonia|north macedonia;ML=mali;
MM=myanmar;MN=mongolia;MO=macao;MP=northern mariana islands;MQ=martinique;MR=mauritania;MS=montserrat;MT=malta;MU=mauritius;
MV=maldives;MW=malawi;MX=mexico;MY=malaysia;MZ=mozambique;NA=namibia;NC=new caledonia;NE=niger;NF=norfolk island;NG=nigeria;
NI=nicaragua;NL=netherlands|the netherlands|netherlands (kingdom of the);NO=norway;NP=nepal;NR=nauru;NU=niue;NZ=new zealand;
OM=oman;PA=panama;PE=peru;PF=french polynesia;PG=papua new guinea;PH=philippines;PK=pakistan;PL=poland;
PM=saint pierre and miquelon;PN=pitcairn|pitcairn islands;PR=puerto rico;PS=state of palestine|palestine;PT=portugal;PW=palau;
PY=paraguay;QA=qatar;RE=reunion;RO=romania;RS=serbia;RU=russian federation|russia;RW=rwanda;SA=saudi arabia;
SB=solomon islands;SC=seychelles;SD=sudan;SE=sweden;SG=singapore;SH=saint helena;SI=slovenia;SJ=svalbard and jan mayen;
SK=slovakia;SL=sierra leone;SM=san marino;SN=senegal;SO=somalia;SR=suriname;SS=south sudan;ST=sao tome and principe;
SV=el salvador;SX=sint maarten (dutch part);SY=syrian arab republic;SZ=eswatini;TC=turks and caicos islands;TD=chad;
TF=french southern territories;TG=togo;TH=thailand;TJ=tajikistan;TK=tokelau;TL=timor-leste;TM=turkmenistan;TN=tunisia;
TO=tonga;TR=türkiye|turkey;TT=trinidad and tobago;TV=tuvalu;TW=taiwan, province of china|taiwan;
TZ=united republic of tanzania|tanzania;UA=ukraine;UG=uganda;UM=united states minor outlying islands;
US=united states of america|united states|usa|u.s.a.|us|u.s.;UY=uruguay;UZ=uzbekistan;VA=holy see (vatican city state);
VC=saint vincent and the grenadines;VE=venezuela;VG=virgin islands, british;VI=virgin islands, u.s.;VN=vietnam;VU=vanuatu;
WF=wallis and futuna;WS=samoa;XK=kosovo;YE=yemen;YT=mayotte;ZA=south africa;ZM=zambia;ZW=zimbabwe
$$, ';') entry, trim(entry, E'\n') country, regexp_split_to_table(split_part(country, '=', 2), '\|') name;

/** The two letters of a country that is given by them or by its English name; null for one that isn't known. */
create function app.country_code(country text) returns text language sql stable set search_path = public as $$
  select case when trim(country) ~ '^[A-Za-z]{2}$' then upper(trim(country))
    else (select code from app.country_names where name = lower(trim(country))) end
$$;
