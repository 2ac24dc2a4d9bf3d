import type { HandResult } from '../game-records';

const names: ReadonlyMap<string, string> = new Map([
  ['double-riichi', '더블 리치'],
  ['riichi', '리치'],
  ['ippatsu', '일발'],
  ['haitei', '해저로월'],
  ['houtei', '하저로어'],
  ['rinshan-kaihou', '영상개화'],
  ['chankan', '창깡'],
  ['tenhou', '천화'],
  ['chiihou', '지화'],
  ['chiitoitsu', '치또이쯔'],
  ['kokushi-musou', '국사무쌍'],
  ['round-wind', '역패 장풍'],
  ['seat-wind', '역패 자풍'],
  ['haku', '역패 백'],
  ['hatsu', '역패 발'],
  ['chun', '역패 중'],
  ['menzen-tsumo', '멘젠쯔모'],
  ['pinfu', '핑후'],
  ['tanyao', '탕야오'],
  ['iipeiko', '이페코'],
  ['ryanpeikou', '량페코'],
  ['sanankou', '삼암각'],
  ['suuankou', '사암각'],
  ['toitoi', '또이또이'],
  ['honitsu', '혼일색'],
  ['chinitsu', '청일색'],
  ['chanta', '찬타'],
  ['junchan', '준찬타'],
  ['honroutou', '혼노두'],
  ['sanshoku', '삼색동순'],
  ['sanshoku-doukou', '삼색동각'],
  ['ittsuu', '일기통관'],
  ['sankantsu', '산깡쯔'],
  ['suukantsu', '스깡쯔'],
  ['shousangen', '소삼원'],
  ['daisangen', '대삼원'],
  ['shousuushii', '소사희'],
  ['daisuushii', '대사희'],
  ['tsuuiisou', '자일색'],
  ['chinroutou', '청노두'],
  ['ryuuiisou', '녹일색'],
  ['chuuren-poutou', '구련보등'],
]);

export const yakuName = (id: string): string => names.get(id) ?? id;

const limits: ReadonlyMap<string, string> = new Map([
  ['yakuman', '역만'],
  ['double-yakuman', '더블 역만'],
]);

/** The word for a win that pays by its rank instead of its points; null for smaller ones. */
export function limitName({
  limit,
  han,
  fu,
}: Pick<HandResult, 'limit' | 'han' | 'fu'>): string | null {
  if (limit) return limits.get(limit) ?? '역만 여럿';
  if (han >= 13) return '헤아림 역만';
  if (han >= 11) return '삼배만';
  if (han >= 8) return '배만';
  if (han >= 6) return '하네만';
  return han === 5 || (han === 4 && fu >= 40) || (han === 3 && fu >= 70) ? '만관' : null;
}
