import type { CSSProperties } from "react";
import { type JsonObject, toObject } from "../../../shared/core/json.ts";

const FOLDER = "UploadedImages/";
/** Above this share of white, dark letters are easier to read than white ones. */
const LIGHT = 0.45;
/** The ground is as its designer chose it, whatever a server's theme does to the client's own colours. */
const [DARK_LETTERS, WHITE_LETTERS] = ["#16232c", "#fff"];

/** A ground of this colour, and letters that can be read on it. */
export function groundOf(backgroundColor: string): CSSProperties {
  const [, red, green, blue] = /^#(..)(..)(..)$/.exec(backgroundColor) ?? [];
  if (!red || !green || !blue) return { backgroundColor };
  const [r = 0, g = 0, b = 0] = [red, green, blue].map((part) => Number.parseInt(part, 16) / 255);
  const lightness = 0.3 * r + 0.59 * g + 0.11 * b;
  return { backgroundColor, color: lightness > LIGHT ? DARK_LETTERS : WHITE_LETTERS };
}

/** The address of an uploaded picture, if there is one. Kept copies hold the picture itself. */
export function backgroundAddressOf(name: unknown, baseUrl: string): string | undefined {
  if (typeof name !== "string" || name === "" || name === "None") return undefined;
  if (name.startsWith("data:image/")) return name;
  const path = name.startsWith(FOLDER) ? name : FOLDER + name;
  // What follows this sign would be no part of the name.
  return `${baseUrl}/${path.replaceAll("#", "%23")}`;
}

/** The same as a style has it. */
export function backgroundImageOf(name: unknown, baseUrl: string): string | undefined {
  const address = backgroundAddressOf(name, baseUrl);
  return address && `url("${address.replace(/["\\]/g, "\\$&").replace(/\n/g, "")}")`;
}

/** Colours come in parts, the opacity in percent. Below a picture there is none. */
function determineBackgroundColor({ backgroundType, backgroundColor }: JsonObject): string {
  if (backgroundType === "image") return "rgba(255, 255, 255, 0)";
  const { r, g, b, a } = toObject(backgroundColor);
  return `rgba(${r},${g},${b},${Number(a) / 100})`;
}

/** The background of a tab. A colour counts only where a picture is named too, if only as "None". */
export function tabBackgroundOf(properties: JsonObject, baseUrl: string): CSSProperties {
  const { backgroundColor, backgroundImage, backgroundType } = properties;
  return {
    ...(backgroundColor && backgroundImage
      ? { backgroundColor: determineBackgroundColor(properties) }
      : {}),
    ...(backgroundType !== "color" && {
      backgroundImage: backgroundImageOf(backgroundImage, baseUrl),
    }),
  };
}
