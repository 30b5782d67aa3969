import type { CSSProperties } from "react";
import { type JsonObject, toObject } from "../../../shared/core/json.ts";

const IMAGE_FOLDER = "UploadedImages/";
/** On lighter backgrounds than this, dark text is easier to read than white text. */
const DARK_TEXT_LIGHTNESS = 0.45;
/** These colours don't depend on the theme, because the designer's background is the same in all themes. */
const [DARK_TEXT, WHITE_TEXT] = ["#16232c", "#fff"];

/** Returns the styles for a background of this colour, with a text colour that can be read on it. */
export function backgroundColorStyleOf(backgroundColor: string): CSSProperties {
  const [, red, green, blue] = /^#(..)(..)(..)$/.exec(backgroundColor) ?? [];
  if (!red || !green || !blue) return { backgroundColor };
  const [r = 0, g = 0, b = 0] = [red, green, blue].map((part) => Number.parseInt(part, 16) / 255);
  const lightness = 0.3 * r + 0.59 * g + 0.11 * b;
  return { backgroundColor, color: lightness > DARK_TEXT_LIGHTNESS ? DARK_TEXT : WHITE_TEXT };
}

/**
 * Returns the address of an uploaded image. In an offline copy of a dashboard, `name` contains the image
 * itself as a data URL.
 */
export function backgroundImageAddressOf(name: unknown, baseUrl: string): string | undefined {
  if (typeof name !== "string" || name === "" || name === "None") return undefined;
  if (name.startsWith("data:image/")) return name;
  const path = name.startsWith(IMAGE_FOLDER) ? name : IMAGE_FOLDER + name;
  // An unencoded "#" would end the path of the address.
  return `${baseUrl}/${path.replaceAll("#", "%23")}`;
}

/** Returns a CSS value, such as `url("…/hall.png")`. */
export function backgroundImageCssOf(name: unknown, baseUrl: string): string | undefined {
  const address = backgroundImageAddressOf(name, baseUrl);
  return address && `url("${address.replace(/["\\]/g, "\\$&").replace(/\n/g, "")}")`;
}

/** The server sends the opacity `a` in percent. Behind an image, the background is transparent. */
function readTabBackgroundColor({ backgroundType, backgroundColor }: JsonObject): string {
  if (backgroundType === "image") return "rgba(255, 255, 255, 0)";
  const { r, g, b, a } = toObject(backgroundColor);
  return `rgba(${r},${g},${b},${Number(a) / 100})`;
}

/**
 * Returns the background styles of a tab. The colour only applies if the server also names an image, even if
 * that is "None".
 */
export function tabBackgroundStyleOf(properties: JsonObject, baseUrl: string): CSSProperties {
  const { backgroundColor, backgroundImage, backgroundType } = properties;
  return {
    ...(backgroundColor && backgroundImage
      ? { backgroundColor: readTabBackgroundColor(properties) }
      : {}),
    ...(backgroundType !== "color" && {
      backgroundImage: backgroundImageCssOf(backgroundImage, baseUrl),
    }),
  };
}
