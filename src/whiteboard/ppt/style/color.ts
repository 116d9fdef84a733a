/** Channels from 0 to 255, alpha from 0 to 1. */
export interface RGB {
  r: number;
  g: number;
  b: number;
  a: number;
}

/** Hue in degrees, the rest from 0 to 1. */
export interface HSL {
  h: number;
  s: number;
  l: number;
  a: number;
}

export const clamp = (value: number, low = 0, high = 1): number => Math.min(Math.max(value, low), high);

const toLinear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);
const fromLinear = (light: number) =>
  light <= 0.0031308 ? light * 12.92 : 1.055 * light ** (1 / 2.4) - 0.055;

/** Nothing is rounded before it is written, so that a chain of modifiers doesn't drift. */
export class Color {
  constructor(
    readonly r: number,
    readonly g: number,
    readonly b: number,
    readonly a = 1,
  ) {}

  /** From "RRGGBB". */
  static fromHex(hex: string | undefined): Color | undefined {
    if (!hex || !/^[\da-f]{6}$/i.test(hex)) return undefined;
    const value = parseInt(hex, 16);
    return new Color(value >> 16, (value >> 8) & 255, value & 255);
  }

  static fromHsl({ h, s, l, a }: HSL): Color {
    const light = clamp(l);
    const reach = clamp(s) * Math.min(light, 1 - light);
    const channel = (start: number) => {
      const k = (((start + h / 30) % 12) + 12) % 12;
      return 255 * (light - reach * clamp(Math.min(k - 3, 9 - k), -1, 1));
    };
    return new Color(channel(0), channel(8), channel(4), a);
  }

  rgb(): RGB {
    return { r: Math.round(this.r), g: Math.round(this.g), b: Math.round(this.b), a: this.a };
  }

  hsl(): HSL {
    const [r, g, b] = [this.r / 255, this.g / 255, this.b / 255];
    const high = Math.max(r, g, b);
    const spread = high - Math.min(r, g, b);
    const l = high - spread / 2;
    if (spread < 1e-9) return { h: 0, s: 0, l, a: this.a };
    const sixth = high === r ? (g - b) / spread : high === g ? (b - r) / spread + 2 : (r - g) / spread + 4;
    return { h: (sixth * 60 + 360) % 360, s: spread / (1 - Math.abs(2 * l - 1)), l, a: this.a };
  }

  withAlpha(alpha: number): Color {
    return new Color(this.r, this.g, this.b, clamp(alpha));
  }

  /** Changes each channel, given from 0 to 1. */
  mapChannels(change: (value: number) => number): Color {
    const channel = (value: number) => 255 * clamp(change(value / 255));
    return new Color(channel(this.r), channel(this.g), channel(this.b), this.a);
  }

  /** The same in linear light, where office programs mix their colours. */
  mapLight(change: (light: number) => number): Color {
    return this.mapChannels((value) => fromLinear(clamp(change(toLinear(value)))));
  }

  toString(): string {
    const { r, g, b, a } = this.rgb();
    return `rgba(${r}, ${g}, ${b}, ${a})`;
  }
}

/** Explicitly no fill. */
export const None = new Color(255, 255, 255, 0);
/** No fill was given. */
export const UNDEFINED = new Color(255, 255, 255, 0);
export const BLACK = new Color(0, 0, 0);
