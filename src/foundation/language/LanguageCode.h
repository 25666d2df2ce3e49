#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#define LANGUAGE_CODES(X)                                                                                   \
  X(N)                                                                                                      \
  X(AA)                                                                                                     \
  X(AB) X(AF) X(AM) X(AR) X(AS) X(AY) X(AZ) X(BA) X(BE) X(BG) X(BH) X(BI) X(BN) X(BO) X(BR) X(CA) X(CO)     \
      X(CS) X(CY) X(DA) X(DE) X(DZ) X(EL) X(EN) X(EO) X(ES) X(ET) X(EU) X(FA) X(FI) X(FJ) X(FO) X(FR) X(FY) \
          X(GA) X(GD) X(GL) X(GN) X(GU) X(HA) X(HI) X(HE) X(HR) X(HU) X(HY) X(IA) X(ID) X(IE) X(IK) X(IN)   \
              X(IS) X(IT) X(IU) X(IW) X(JA) X(JI) X(JW) X(KA) X(KK) X(KL) X(KM) X(KN) X(KO) X(KS) X(KU)     \
                  X(KY) X(LA) X(LN) X(LO) X(LT) X(LV) X(MG) X(MI) X(MK) X(ML) X(MN) X(MO) X(MR) X(MS) X(MT) \
                      X(MY) X(NA) X(NE) X(NL) X(NO) X(OC) X(OM) X(OR) X(PA) X(PL) X(PS) X(PT) X(QU) X(RM)   \
                          X(RN) X(RO) X(RU) X(RW) X(SA) X(SD) X(SG) X(SH) X(SI) X(SK) X(SL) X(SM) X(SN)     \
                              X(SO) X(SQ) X(SR) X(SS) X(ST) X(SU) X(SV) X(SW) X(TA) X(TE) X(TG) X(TH) X(TI) \
                                  X(TK) X(TL) X(TN) X(TO) X(TR) X(TS) X(TT) X(TW) X(UG) X(UK) X(UR) X(UZ)   \
                                      X(VI) X(VO) X(WO) X(XH) X(YI) X(YO) X(ZA) X(ZH) X(ZU) X(PT_BR)        \
                                          X(PT_PT) X(EN_US) X(EN_GB) X(EN_AU) X(FR_CA) X(ZH_HANS) X(ZH_HANT)

namespace QuellarModules::Localization {

// The names are those of the files with translations. N: no language.
enum class LanguageCode : std::int32_t {
#define LANGUAGE(name) name,
  LANGUAGE_CODES(LANGUAGE)
#undef LANGUAGE
};
std::string_view NameOf(LanguageCode code);

// The languages a device can be set to, in the order of their numbers.
enum class SystemLanguage : std::int32_t { English = 10, Unknown = 42 };

namespace LanguageCodeParser {

LanguageCode ParseLanguageCodeString(std::string_view text);  // "pt_br"; N for anything unknown
LanguageCode ParseLanguageNameString(std::string_view name);  // "Portuguese"
LanguageCode ParseSystemLanguage(SystemLanguage language);
std::string_view SystemLanguageName(SystemLanguage language);
SystemLanguage SystemLanguageFromName(std::string_view name);  // Unknown for an unknown name
SystemLanguage SystemLanguageOf(LanguageCode code);            // the same for a code

}  // namespace LanguageCodeParser

// In which order translations are tried.
namespace LanguagePrioritiser {

std::vector<LanguageCode> CreatePriorityList(LanguageCode desiredLanguageCode);
LanguageCode GetNonLocaleLanguageCode(LanguageCode languageCode);  // PT for PT_BR

}  // namespace LanguagePrioritiser
}  // namespace QuellarModules::Localization
