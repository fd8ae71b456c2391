/*
 * Joins an accent sign and the letter typed after it into one character of a text field. Each key
 * passes through keyPressed, which remembers a sign if the keyboard has it as a dead key, and at
 * the next key looks up the letter in that sign's row. The row's index is also the number that
 * isDead gets, so the rows must keep their order.
 */
#include "gui/window/dead_keys.h"

#include "gui/window/host_window.h"

#include <algorithm>
#include <iterator>

namespace tovex {
namespace {

/// In the order of X11's dead keys: the sign that JUCE hands out, then each letter and what becomes of it.
constexpr const char* accents[] = {
    "`aàeèiìnǹoòuùwẁyỳAÀEÈIÌNǸOÒUÙWẀYỲ",
    "´aácćeégǵiíkḱlĺmḿnńoópṕrŕsśuúwẃyýzźAÁCĆEÉGǴIÍKḰLĹMḾNŃOÓPṔRŔSŚUÚWẂYÝZŹ",
    "^aâcĉeêgĝhĥiîjĵoôsŝuûwŵyŷzẑAÂCĈEÊGĜHĤIÎJĴOÔSŜUÛWŴYŶZẐ",
    "~aãeẽiĩnñoõuũvṽyỹAÃEẼIĨNÑOÕUŨVṼYỸ",
    "¯aāeēgḡiīoōuūyȳAĀEĒGḠIĪOŌUŪYȲ",
    "˘aăeĕgğiĭoŏuŭAĂEĔGĞIĬOŎUŬ",
    "˙aȧbḃcċdḋeėfḟgġhḣmṁnṅoȯpṗrṙsṡtṫwẇxẋyẏzżAȦBḂCĊDḊEĖFḞGĠHḢIİMṀNṄOȮPṖRṘSṠTṪWẆXẊYẎZŻ",
    "¨aäeëhḧiïoötẗuüwẅxẍyÿAÄEËHḦIÏOÖUÜWẄXẌYŸ",
    "°aåuůwẘyẙAÅUŮ",
    "˝oőuűOŐUŰ",
    "ˇaǎcčdďeěgǧhȟiǐjǰkǩlľnňoǒrřsštťuǔzžAǍCČDĎEĚGǦHȞIǏKǨLĽNŇOǑRŘSŠTŤUǓZŽ",
    "¸cçdḑeȩgģhḩkķlļnņrŗsştţCÇDḐEȨGĢHḨKĶLĻNŅRŖSŞTŢ",
    "˛aąeęiįoǫuųAĄEĘIĮOǪUŲ",
};

int accentOf(juce::juce_wchar sign) {
    const auto* const found =
        std::ranges::find_if(accents, [sign](const char* accent) { return sign == *juce::CharPointer_UTF8(accent); });
    return found != std::end(accents) ? static_cast<int>(found - accents) : -1;
}

/// 0 if there is no such letter.
juce::juce_wchar accented(int accent, juce::juce_wchar letter) {
    // The first step skips the sign, then plain and accented letters alternate. For row 0 and "e",
    // the pair "aà" is passed over and "eè" returns "è".
    juce::CharPointer_UTF8 pairs(accents[accent]);
    for (++pairs; !pairs.isEmpty(); ++pairs) {
        const auto plain = pairs.getAndAdvance();
        if (plain == letter) return *pairs;
    }
    return 0;
}

}  // namespace

DeadKeys::DeadKeys(IsDead isOnKeyboard) : isDead(isOnKeyboard != nullptr ? isOnKeyboard : hasDeadKey) {}

bool DeadKeys::keyPressed(const juce::KeyPress& key, juce::Component* component) {
    const juce::juce_wchar typed = key.getTextCharacter();
    // Replaced at every key, before any return, so a sign counts only for the key right after it.
    // With "´" and then "e", last is 1 at the "e" and lastAccent is -1 again.
    const int accent = accentOf(typed), last = std::exchange(lastAccent, accent >= 0 && isDead(accent) ? accent : -1);
    auto* const field = dynamic_cast<juce::TextEditor*>(component);
    if (field == nullptr || last < 0) return false;
    const juce::Range<int> sign(field->getCaretPosition() - 1, field->getCaretPosition());
    if (accentOf(field->getTextInRange(sign)[0]) != last) return false;  // the cursor has moved
    // True uses up the space, so the field does not insert it after the sign.
    if (typed == ' ') return true;                                       // the sign alone
    const juce::juce_wchar letter = accented(last, typed);
    if (letter == 0) return false;
    // Selecting the sign makes the insertion replace it; otherwise both would remain.
    field->setHighlightedRegion(sign);
    field->insertTextAtCaret(juce::String::charToString(letter));
    return true;
}

}  // namespace tovex
