#include "vExa/jssdk/EmojiCatalogue.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <sstream>
#include <vector>

#include "vExa/core/JsonRead.h"

namespace quol_apps {
namespace {

// Names and emojis. A name with "+" comes in five skin tones, too; one with "*" has U+FE0F in its code points, though not in
// its text.
constexpr struct {
  const char *name, *icon, *emojis;
} kCategories[] = {
    {"Smileys & People", "grinning 😀", R"(
grinning 😀 smiley 😃 smile 😄 grin 😁 laughing 😆 sweat_smile 😅 joy 😂 relaxed ☺️ blush 😊 innocent 😇 wink 😉
relieved 😌 heart_eyes 😍 kissing_heart 😘 kissing 😗 kissing_smiling_eyes 😙 kissing_closed_eyes 😚 yum 😋
stuck_out_tongue_winking_eye 😜 stuck_out_tongue_closed_eyes 😝 stuck_out_tongue 😛 sunglasses 😎 smirk 😏
unamused 😒 disappointed 😞 pensive 😔 worried 😟 confused 😕 persevere 😣 confounded 😖 tired_face 😫 weary 😩
triumph 😤 angry 😠 rage 😡 no_mouth 😶 neutral_face 😐 expressionless 😑 hushed 😯 frowning 😦 anguished 😧
open_mouth 😮 astonished 😲 dizzy_face 😵 flushed 😳 scream 😱 fearful 😨 cold_sweat 😰 cry 😢
disappointed_relieved 😥 sob 😭 sweat 😓 sleepy 😪 sleeping 😴 grimacing 😬 mask 😷 smiling_imp 😈 imp 👿
japanese_ogre 👹 japanese_goblin 👺 poop 💩 ghost 👻 skull 💀 alien 👽 space_invader 👾 jack_o_lantern 🎃
smiley_cat 😺 smile_cat 😸 joy_cat 😹 heart_eyes_cat 😻 smirk_cat 😼 kissing_cat 😽 scream_cat 🙀
crying_cat_face 😿 pouting_cat 😾 open_hands+ 👐 raised_hands+ 🙌 clap+ 👏 pray+ 🙏 thumbsup+ 👍 thumbsdown+ 👎
punch+ 👊 fist+ ✊ ok_hand+ 👌 point_left+ 👈 point_right+ 👉 point_up_2+ 👆 point_down+ 👇 wave+ 👋 muscle+ 💪
nail_care+ 💅 ring 💍 lipstick 💄 kiss 💋 lips 👄 tongue 👅 ear+ 👂 nose+ 👃 footprints 👣 eyes 👀
bust_in_silhouette 👤 busts_in_silhouette 👥 baby+ 👶 boy+ 👦 girl+ 👧 woman+ 👩 older_man+ 👴 older_woman+ 👵
man_with_chinese_cap+ 👲 santa+ 🎅 princess+ 👸 bride_with_veil+ 👰 angel+ 👼 dancer+ 💃 couple 👫
two_women_holding_hands 👭 two_men_holding_hands 👬 couple_with_heart 💑 couplekiss 💏 family 👪
womans_clothes 👚 shirt 👕 jeans 👖 necktie 👔 dress 👗 bikini 👙 kimono 👘 high_heel 👠 sandal 👡 boot 👢
mans_shoe 👞 athletic_shoe 👟 womans_hat 👒 tophat 🎩 mortar_board 🎓 crown 👑 school_satchel 🎒 pouch 👝
purse 👛 handbag 👜 briefcase 💼 eyeglasses 👓 closed_umbrella 🌂
)"},
    {"Animals & Nature", "bear 🐻", R"(
dog 🐶 cat 🐱 mouse 🐭 hamster 🐹 rabbit 🐰 bear 🐻 panda_face 🐼 koala 🐨 tiger 🐯 cow 🐮 pig 🐷 pig_nose 🐽
frog 🐸 monkey_face 🐵 see_no_evil 🙈 hear_no_evil 🙉 speak_no_evil 🙊 monkey 🐒 chicken 🐔 penguin 🐧 bird 🐦
baby_chick 🐤 hatching_chick 🐣 hatched_chick 🐥 wolf 🐺 boar 🐗 horse 🐴 bee 🐝 bug 🐛 snail 🐌 shell 🐚
beetle 🐞 ant 🐜 turtle 🐢 snake 🐍 octopus 🐙 tropical_fish 🐠 fish 🐟 blowfish 🐡 dolphin 🐬 whale 🐳
whale2 🐋 crocodile 🐊 leopard 🐆 tiger2 🐅 water_buffalo 🐃 ox 🐂 cow2 🐄 dromedary_camel 🐪 camel 🐫
elephant 🐘 racehorse 🐎 pig2 🐖 goat 🐐 ram 🐏 sheep 🐑 dog2 🐕 poodle 🐩 cat2 🐈 rooster 🐓 rabbit2 🐇
mouse2 🐁 rat 🐀 feet 🐾 dragon 🐉 dragon_face 🐲 cactus 🌵 christmas_tree 🎄 evergreen_tree 🌲
deciduous_tree 🌳 palm_tree 🌴 seedling 🌱 herb 🌿 four_leaf_clover 🍀 bamboo 🎍 tanabata_tree 🎋 leaves 🍃
fallen_leaf 🍂 maple_leaf 🍁 mushroom 🍄 ear_of_rice 🌾 bouquet 💐 tulip 🌷 rose 🌹 sunflower 🌻 blossom 🌼
cherry_blossom 🌸 hibiscus 🌺 earth_americas 🌎 earth_africa 🌍 earth_asia 🌏 full_moon 🌕
waning_gibbous_moon 🌖 last_quarter_moon 🌗 waning_crescent_moon 🌘 new_moon 🌑 waxing_crescent_moon 🌒
first_quarter_moon 🌓 waxing_gibbous_moon 🌔 new_moon_with_face 🌚 full_moon_with_face 🌝 sun_with_face 🌞
first_quarter_moon_with_face 🌛 last_quarter_moon_with_face 🌜 crescent_moon 🌙 dizzy 💫 star* ⭐ star2 🌟
sparkles ✨ zap* ⚡ fire 🔥 boom 💥 sunny ☀️ partly_sunny* ⛅ rainbow 🌈 cloud ☁️ snowman* ⛄ snowflake ❄️
dash 💨 ocean 🌊 droplet 💧 sweat_drops 💦 umbrella* ☔
)"},
    {"Food & Drink", "hamburger 🍔", R"(
green_apple 🍏 apple 🍎 pear 🍐 tangerine 🍊 lemon 🍋 banana 🍌 watermelon 🍉 grapes 🍇 strawberry 🍓 melon 🍈
cherries 🍒 peach 🍑 pineapple 🍍 tomato 🍅 eggplant 🍆 corn 🌽 sweet_potato 🍠 chestnut 🌰 honey_pot 🍯
bread 🍞 cooking 🍳 fried_shrimp 🍤 poultry_leg 🍗 meat_on_bone 🍖 pizza 🍕 hamburger 🍔 fries 🍟 spaghetti 🍝
ramen 🍜 stew 🍲 fish_cake 🍥 sushi 🍣 bento 🍱 curry 🍛 rice_ball 🍙 rice 🍚 rice_cracker 🍘 oden 🍢 dango 🍡
shaved_ice 🍧 ice_cream 🍨 icecream 🍦 cake 🍰 birthday 🎂 custard 🍮 lollipop 🍭 candy 🍬 chocolate_bar 🍫
doughnut 🍩 cookie 🍪 baby_bottle 🍼 coffee* ☕ tea 🍵 sake 🍶 beer 🍺 beers 🍻 wine_glass 🍷 cocktail 🍸
tropical_drink 🍹 fork_and_knife 🍴
)"},
    {"Travel & Places", "airplane ✈️", R"(
red_car 🚗 taxi 🚕 blue_car 🚙 bus 🚌 trolleybus 🚎 police_car 🚓 ambulance 🚑 fire_engine 🚒 minibus 🚐
truck 🚚 articulated_lorry 🚛 tractor 🚜 bike 🚲 rotating_light 🚨 oncoming_police_car 🚔 oncoming_bus 🚍
oncoming_automobile 🚘 oncoming_taxi 🚖 aerial_tramway 🚡 mountain_cableway 🚠 suspension_railway 🚟
railway_car 🚃 train 🚋 mountain_railway 🚞 monorail 🚝 bullettrain_side 🚄 bullettrain_front 🚅 light_rail 🚈
steam_locomotive 🚂 train2 🚆 metro 🚇 tram 🚊 station 🚉 helicopter 🚁 airplane ✈️ rocket 🚀 seat 💺
sailboat* ⛵ speedboat 🚤 ship 🚢 anchor* ⚓ construction 🚧 fuelpump* ⛽ busstop 🚏 vertical_traffic_light 🚦
traffic_light 🚥 moyai 🗿 statue_of_liberty 🗽 fountain* ⛲ tokyo_tower 🗼 european_castle 🏰 japanese_castle 🏯
ferris_wheel 🎡 roller_coaster 🎢 carousel_horse 🎠 mount_fuji 🗻 volcano 🌋 tent* ⛺ factory 🏭 house 🏠
house_with_garden 🏡 office 🏢 department_store 🏬 post_office 🏣 european_post_office 🏤 hospital 🏥 bank 🏦
hotel 🏨 convenience_store 🏪 school 🏫 love_hotel 🏩 wedding 💒 church* ⛪ japan 🗾 rice_scene 🎑 sunrise 🌅
sunrise_over_mountains 🌄 stars 🌠 sparkler 🎇 fireworks 🎆 city_sunset 🌇 city_dusk 🌆 night_with_stars 🌃
milky_way 🌌 bridge_at_night 🌉 foggy 🌁
)"},
    {"Activity", "basketball 🏀", R"(
soccer* ⚽ basketball 🏀 football 🏈 baseball* ⚾ tennis 🎾 rugby_football 🏉 8ball 🎱 golf* ⛳
fishing_pole_and_fish 🎣 ski 🎿 snowboarder 🏂 horse_racing+ 🏇 running_shirt_with_sash 🎽 trophy 🏆 ticket 🎫
circus_tent 🎪 performing_arts 🎭 art 🎨 clapper 🎬 microphone 🎤 headphones 🎧 musical_score 🎼
musical_keyboard 🎹 saxophone 🎷 trumpet 🎺 guitar 🎸 violin 🎻 game_die 🎲 dart 🎯 bowling 🎳 video_game 🎮
slot_machine 🎰
)"},
    {"Objects", "bulb 💡", R"(
watch* ⌚ iphone 📱 calling 📲 computer 💻 minidisc 💽 floppy_disk 💾 cd 💿 dvd 📀 vhs 📼 camera 📷
video_camera 📹 movie_camera 🎥 telephone_receiver 📞 telephone ☎️ pager 📟 fax 📠 tv 📺 radio 📻 alarm_clock ⏰
hourglass* ⌛ hourglass_flowing_sand ⏳ satellite 📡 battery 🔋 electric_plug 🔌 bulb 💡 flashlight 🔦
money_with_wings 💸 dollar 💵 yen 💴 euro 💶 pound 💷 moneybag 💰 credit_card 💳 gem 💎 wrench 🔧 hammer 🔨
nut_and_bolt 🔩 gun 🔫 bomb 💣 knife 🔪 smoking 🚬 crystal_ball 🔮 barber 💈 telescope 🔭 microscope 🔬 pill 💊
syringe 💉 toilet 🚽 potable_water 🚰 shower 🚿 bathtub 🛁 bath 🛀 key 🔑 door 🚪 gift 🎁 balloon 🎈 flags 🎏
ribbon 🎀 confetti_ball 🎊 tada 🎉 dolls 🎎 izakaya_lantern 🏮 wind_chime 🎐 envelope ✉️ envelope_with_arrow 📩
incoming_envelope 📨 e-mail 📧 love_letter 💌 inbox_tray 📥 outbox_tray 📤 package 📦 mailbox_closed 📪
mailbox 📫 mailbox_with_mail 📬 mailbox_with_no_mail 📭 postbox 📮 postal_horn 📯 scroll 📜 page_with_curl 📃
page_facing_up 📄 bookmark_tabs 📑 bar_chart 📊 chart_with_upwards_trend 📈 chart_with_downwards_trend 📉
calendar 📆 date 📅 card_index 📇 clipboard 📋 file_folder 📁 open_file_folder 📂 newspaper 📰 notebook 📓
notebook_with_decorative_cover 📔 ledger 📒 closed_book 📕 green_book 📗 blue_book 📘 orange_book 📙 books 📚
book 📖 bookmark 🔖 link 🔗 paperclip 📎 triangular_ruler 📐 straight_ruler 📏 pushpin 📌 round_pushpin 📍
scissors ✂️ black_nib ✒️ pencil 📝 pencil2 ✏️ mag 🔍 mag_right 🔎 lock_with_ink_pen 🔏 closed_lock_with_key 🔐
lock 🔒 unlock 🔓
)"},
    {"Symbols", "shamrock ☘️", R"(
heart ❤️ yellow_heart 💛 green_heart 💚 blue_heart 💙 purple_heart 💜 broken_heart 💔 two_hearts 💕
revolving_hearts 💞 heartbeat 💓 heartpulse 💗 sparkling_heart 💖 cupid 💘 gift_heart 💝 heart_decoration 💟
six_pointed_star 🔯 ophiuchus ⛎ aries* ♈ taurus* ♉ gemini* ♊ cancer* ♋ leo* ♌ virgo* ♍ libra* ♎
scorpius* ♏ sagittarius* ♐ capricorn* ♑ aquarius* ♒ pisces* ♓ id 🆔 accept 🉑 mobile_phone_off 📴
vibration_mode 📳 u6709 🈶 u7121* 🈚 u7533 🈸 u55b6 🈺 u6708 🈷️ eight_pointed_black_star ✴️ vs 🆚
white_flower 💮 ideograph_advantage 🉐 secret ㊙️ congratulations ㊗️ u5408 🈴 u6e80 🈵 u5272 🈹 u7981 🈲 a 🅰️
b 🅱️ ab 🆎 cl 🆑 o2 🅾️ sos 🆘 x ❌ o* ⭕ no_entry* ⛔ name_badge 📛 no_entry_sign 🚫 100 💯 anger 💢
hotsprings ♨️ no_pedestrians 🚷 do_not_litter 🚯 no_bicycles 🚳 non-potable_water 🚱 underage 🔞
no_mobile_phones 📵 no_smoking 🚭 exclamation* ❗ grey_exclamation ❕ question ❓ grey_question ❔ bangbang ‼️
interrobang ⁉️ low_brightness 🔅 high_brightness 🔆 part_alternation_mark 〽️ warning ⚠️ children_crossing 🚸
trident 🔱 beginner 🔰 recycle ♻️ white_check_mark ✅ u6307* 🈯 chart 💹 sparkle ❇️ eight_spoked_asterisk ✳️
negative_squared_cross_mark ❎ globe_with_meridians 🌐 diamond_shape_with_a_dot_inside 💠 m Ⓜ️ cyclone 🌀 zzz 💤
atm 🏧 wc 🚾 wheelchair* ♿ parking 🅿️ u7a7a 🈳 sa 🈂️ passport_control 🛂 customs 🛃 baggage_claim 🛄
left_luggage 🛅 mens 🚹 womens 🚺 baby_symbol 🚼 restroom 🚻 put_litter_in_its_place 🚮 cinema 🎦
signal_strength 📶 koko 🈁 symbols 🔣 information_source ℹ️ abc 🔤 abcd 🔡 capital_abcd 🔠 ng 🆖 ok 🆗 up 🆙
cool 🆒 new 🆕 free 🆓 zero 0️⃣ one 1️⃣ two 2️⃣ three 3️⃣ four 4️⃣ five 5️⃣ six 6️⃣ seven 7️⃣ eight 8️⃣ nine 9️⃣ keycap_ten 🔟
1234 🔢 hash #️⃣ arrow_forward ▶️ fast_forward ⏩ rewind ⏪ arrow_double_up ⏫ arrow_double_down ⏬
arrow_backward ◀️ arrow_up_small 🔼 arrow_down_small 🔽 arrow_right ➡️ arrow_left ⬅️ arrow_up ⬆️ arrow_down ⬇️
arrow_upper_right ↗️ arrow_lower_right ↘️ arrow_lower_left ↙️ arrow_upper_left ↖️ arrow_up_down ↕️
left_right_arrow ↔️ arrow_right_hook ↪️ leftwards_arrow_with_hook ↩️ arrow_heading_up ⤴️ arrow_heading_down ⤵️
twisted_rightwards_arrows 🔀 repeat 🔁 repeat_one 🔂 arrows_counterclockwise 🔄 arrows_clockwise 🔃
musical_note 🎵 notes 🎶 heavy_plus_sign ➕ heavy_minus_sign ➖ heavy_division_sign ➗ heavy_multiplication_x ✖️
heavy_dollar_sign 💲 currency_exchange 💱 tm ™️ copyright ©️ registered ®️ wavy_dash 〰️ curly_loop ➰ loop ➿
end 🔚 back 🔙 on 🔛 top 🔝 soon 🔜 heavy_check_mark ✔️ ballot_box_with_check ☑️ radio_button 🔘
white_circle* ⚪ black_circle* ⚫ red_circle 🔴 blue_circle 🔵 small_red_triangle 🔺 small_red_triangle_down 🔻
small_orange_diamond 🔸 small_blue_diamond 🔹 large_orange_diamond 🔶 large_blue_diamond 🔷
white_square_button 🔳 black_square_button 🔲 black_small_square ▪️ white_small_square ▫️
black_medium_small_square* ◾ white_medium_small_square* ◽ black_medium_square ◼️ white_medium_square ◻️
black_large_square* ⬛ white_large_square* ⬜ speaker 🔈 mute 🔇 sound 🔉 loud_sound 🔊 bell 🔔 no_bell 🔕
mega 📣 loudspeaker 📢 speech_balloon 💬 thought_balloon 💭 spades ♠️ clubs ♣️ hearts ♥️ diamonds ♦️
black_joker 🃏 flower_playing_cards 🎴 mahjong* 🀄 clock1 🕐 clock2 🕑 clock3 🕒 clock4 🕓 clock5 🕔 clock6 🕕
clock7 🕖 clock8 🕗 clock9 🕘 clock10 🕙 clock11 🕚 clock12 🕛 clock130 🕜 clock230 🕝 clock330 🕞 clock430 🕟
clock530 🕠 clock630 🕡 clock730 🕢 clock830 🕣 clock930 🕤 clock1030 🕥 clock1130 🕦 clock1230 🕧
)"},
    {"Flags", "white_flag 🏳️", R"(
checkered_flag 🏁 triangular_flag_on_post 🚩 flag_cn 🇨🇳 flag_fr 🇫🇷 flag_de 🇩🇪 flag_it 🇮🇹 flag_jp 🇯🇵
crossed_flags 🎌 flag_ru 🇷🇺 flag_kr 🇰🇷 flag_es 🇪🇸 flag_gb 🇬🇧 flag_us 🇺🇸
)"},
};

constexpr const char* kReactionNames[] = {"clap", "thumbsup", "heart", "joy", "open_mouth", "tada"};

constexpr const char* kVariation = "\uFE0F";
constexpr const char* kToneModifiers[] = {"\U0001F3FB", "\U0001F3FC", "\U0001F3FD", "\U0001F3FE", "\U0001F3FF"};

// "U+1F44D U+1F3FB"
std::string CodePointsOf(const std::string& text) {
  std::string points;
  for (size_t i = 0; i < text.size();) {
    const auto first = static_cast<unsigned char>(text[i++]);
    uint32_t point = first < 0x80 ? first : first < 0xE0 ? first & 0x1F : first < 0xF0 ? first & 0x0F : first & 0x07;
    while (i < text.size() && (text[i] & 0xC0) == 0x80) point = point << 6 | (text[i++] & 0x3F);
    char code[16];
    std::snprintf(code, sizeof code, "%sU+%04X", points.empty() ? "" : " ", point);
    points += code;
  }
  return points;
}

EmojiInfo MakeEmoji(const std::string& name, const std::string& emoji, const char* hidden = "") {
  return {emoji, name, CodePointsOf(emoji + hidden)};
}

// Reads the next pair of a name and an emoji. False at the end of the table.
bool ParseEmojiEntry(std::istream& table, EmojiInfo& info, bool& hasTones) {
  std::string name, emoji;
  if (!(table >> name >> emoji)) return false;
  const char mark = name.back();
  if (mark == '+' || mark == '*') name.pop_back();
  info = MakeEmoji(name, emoji, mark == '*' ? kVariation : "");
  hasTones = mark == '+';
  return true;
}

struct Category {
  Text name;
  EmojiInfo icon;
  std::vector<EmojiInfo> emojis;
};

struct EmojiLookupTables {
  std::vector<Category> categories;
  std::map<Text, EmojiInfo> all[3];                 // by the keys of EmojiKey, in lower case
  std::map<Text, std::vector<EmojiInfo>> variants;  // by the emoji without a tone

  EmojiLookupTables() {
    for (const auto& known : kCategories) {
      std::string name, emoji;
      std::istringstream(known.icon) >> name >> emoji;
      categories.push_back({known.name, MakeEmoji(name, emoji), AddEmojiTableToMaps(known.emojis)});
    }
  }

  // Answers the table's emojis in its order, without their skin tones.
  std::vector<EmojiInfo> AddEmojiTableToMaps(const char* text) {
    std::vector<EmojiInfo> emojis;
    std::istringstream table(text);
    EmojiInfo info;
    bool hasTones = false;
    while (ParseEmojiEntry(table, info, hasTones)) {
      emojis.push_back(info);
      Add(info);
      if (!hasTones) continue;
      std::vector<EmojiInfo>& tones = variants[info.emoji];
      for (const char* tone : kToneModifiers) {
        tones.push_back(MakeEmoji(info.name.Str() + "_tone" + std::to_string(tones.size() + 1), info.emoji.Str() + tone));
        Add(tones.back());
      }
    }
    return emojis;
  }

  void Add(const EmojiInfo& info) {
    Text points = info.unicode;
    points.MakeLower();
    all[static_cast<int>(EmojiKey::CodePoints)][points] = info;
    all[static_cast<int>(EmojiKey::Name)][info.name] = info;
    all[static_cast<int>(EmojiKey::Emoji)][info.emoji] = info;
  }
};

// The first call builds them.
const EmojiLookupTables& InitEmojiLookupTables() {
  static const EmojiLookupTables tables;
  return tables;
}

void BuildEmojiJsonList(const Category& category, Json::Value& categories) {
  Json::Value& entry = categories.append(Json::objectValue);
  entry["categoryName"] = ToJson(category.name);
  entry["categoryEmoji"] = DescribeEmoji(category.icon);
  for (const EmojiInfo& emoji : category.emojis) entry["categoryEmojis"].append(DescribeEmoji(emoji));
}

}  // namespace

Json::Value DescribeEmoji(const EmojiInfo& emoji) {
  Json::Value json;
  json["unicode"] = ToJson(emoji.unicode);
  json["emoji"] = ToJson(emoji.emoji);
  json["name"] = ToJson(emoji.name);
  return json;
}

bool FindEmojiInfo(const Text& key, EmojiKey kind, uint32_t skinTone, EmojiInfo& emoji) {
  const EmojiLookupTables& tables = InitEmojiLookupTables();
  Text wanted = key;
  wanted.MakeLower();
  wanted.Trim();
  const auto& emojis = tables.all[static_cast<int>(kind)];
  const auto found = emojis.find(wanted);
  if (found == emojis.end()) return false;
  emoji = found->second;
  const auto variants = tables.variants.find(emoji.emoji);
  if (variants != tables.variants.end() && skinTone >= kLightestSkinTone && skinTone <= kDarkestSkinTone)
    emoji = variants->second[skinTone - kLightestSkinTone];
  return true;
}

bool HasSkinTones(const Text& emoji) { return InitEmojiLookupTables().variants.contains(emoji); }

bool IsReactionEmoji(const Text& key) {
  EmojiInfo emoji;
  if (!FindEmojiInfo(key, EmojiKey::Emoji, 0, emoji) && !FindEmojiInfo(key, EmojiKey::Name, 0, emoji)) return false;
  return std::ranges::any_of(kReactionNames, [&](const char* name) { return emoji.name == name; });
}

Json::Value ListEmojiCategories() {
  Json::Value list;
  list["categories"] = Json::arrayValue;
  for (const Category& category : InitEmojiLookupTables().categories) BuildEmojiJsonList(category, list["categories"]);
  return list;
}

}  // namespace quol_apps
