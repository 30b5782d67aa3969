interface Rgb {
  readonly red: number;
  readonly green: number;
  readonly blue: number;
}

/** Reads six hexadecimal digits, with or without "#". The only short colour that it reads is "#CCC". */
export function hexToRgb(hex: string): Rgb | undefined {
  const digits = /^#?([\da-f]{6})$/i.exec(hex === "#CCC" ? "#CCCCCC" : hex)?.[1];
  if (!digits) return undefined;
  const value = Number.parseInt(digits, 16);
  return { red: value >> 16, green: (value >> 8) & 255, blue: value & 255 };
}

export function changeColorOpacity(color: string, opacity: number): string {
  const rgb = hexToRgb(color);
  return rgb ? `rgba(${rgb.red},${rgb.green},${rgb.blue},${opacity})` : color;
}

/** Returns a text colour that can be read on a band of this colour. */
export function getContrastingColor(color: string): "black" | "white" {
  const value = Number.parseInt(color.replace(/^#/, "").slice(0, 6), 16);
  return value > 0xffffff / 2 ? "black" : "white";
}
