/**
 * In Persian, Hindi or an emoji these join what stands before them to the next, or keep it apart: there they are part
 * of the spelling. After other letters they do nothing, and make two names of one look.
 */
const JOINERS = String.raw`[\u200C\u200D\uFE0F]`;
const JOINING = String.raw`[^\p{ASCII}\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}\p{sc=Han}\p{Default_Ignorable_Code_Point}]`;
const IDLE_JOINERS = new RegExp(`(?<!${JOINING}|${JOINERS})${JOINERS}+`, 'gu');

/** Characters that aren't seen, those among them that turn the direction of a text, and one blank that is no space. */
const UNSEEN = new RegExp(`(?!${JOINERS})[\\p{Default_Ignorable_Code_Point}\\p{Cc}\\u2800]`, 'gu');

/** Somebody's name without anything that can't be seen: no two names look the same, and none reorders its line. */
export const plainName = (name: string): string =>
  name.replace(/\s+/g, ' ').replace(UNSEEN, '').replace(IDLE_JOINERS, '').trim();
