/** Symbol fonts put their signs at the codes of letters, and few machines have them: here is Unicode for each. */

/** Rows of signs, by the code of the first. */
type Signs = Record<number, string>;

const FONTS = new Map<string, Signs>(
  Object.entries<Signs>({
    wingdings: {
      0x20: ' ✏✂✁👓🔔📖🕯☎✆✉✉📪📫📬📭📁📂📄📄📄🗄⌛⌨🖱🖱💻💻💾💾✇✍',
      0x40: '✍✌👌👍👎☜☞☝☟✋☺😐☹💣☠⚐⚐✈☼💧❄✝✞✝✠✡☪☯ॐ☸',
      0x6c: '●❍■□□❑❒♦♦◆❖♦⌧⍓⌘❀✿❝❞',
      0x80: '⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿',
      0x9e: '·•▪○○○◉◎❍▪□▲✦★✶✴✹✵⌖⌖✧⌑◇✪✰',
      0xd5: '⌫⌦◄➢▲▼◄➲',
      0xdf: '←→↑↓↖↗↙↘←➔↑↓↖↗↙↘⇦⇨⇧⇩⇔⇕',
      0xfb: '✗✓☒☑',
    },
    'wingdings 2': {
      0x4f: '✗✓☒☑☒☒',
      0x69: '⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿',
      0x95: '••●●○○○○◉◉▪▪■■□□□□',
      0xae: '◆◆◇',
      0xea: '★',
    },
    'wingdings 3': { 0x21: '←→↑↓', 0x70: '▲▼△▽◄►◁▷◣◢◤◥◄►▲▼', 0x81: '▲▼◄►◄►' },
    webdings: { 0x33: '◄►▲▼', 0x3c: '■●', 0x61: '✓', 0x67: '■', 0x6e: '●', 0x72: '✗' },
    symbol: {
      0x20: ' !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼',
      0xa1: 'ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…|—↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪',
      0xf1: '〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭',
    },
  }),
);

/** Programs write such a code either as it is, or moved into the private area. */
const PRIVATE_SIGN = /[\uf020-\uf0ff]/g;
const ANY_SIGN = /[ -\xff\uf020-\uf0ff]/g;

const signsOf = (font: string | undefined) => FONTS.get(font?.toLowerCase() ?? '');

export const isSymbolFont = (font: string | undefined): boolean => signsOf(font) !== undefined;

function signOf(character: string, signs: Signs): string {
  const code = character.charCodeAt(0) & 0xff;
  const found = Object.entries(signs).map(([first, row]) => Array.from(row)[code - Number(first)]);
  return found.find(Boolean) ?? (code === 0x20 ? ' ' : '•');
}

/** Text in `font`, whose private characters are those of `symbolFont`. */
export function withUnicodeSigns(text: string, font: string | undefined, symbolFont?: string): string {
  const all = signsOf(font);
  const signs = all ?? signsOf(symbolFont) ?? signsOf('wingdings')!;
  return text.replace(all ? ANY_SIGN : PRIVATE_SIGN, (character) => signOf(character, signs));
}

export const getBulletChar = (character: string, font = 'Wingdings'): string =>
  withUnicodeSigns(character, font);
