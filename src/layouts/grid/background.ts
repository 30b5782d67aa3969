import type { CSSProperties } from "react";
import { type JsonObject, toObject } from "../../core/json.ts";

const FOLDER = "UploadedImages/";

/** The picture that was uploaded for a background, as a style has it. */
export function backgroundImageOf(name: unknown, baseUrl: string): string | undefined {
  if (typeof name !== "string" || name === "" || name === "None") return undefined;
  const path = name.startsWith(FOLDER) ? name : FOLDER + name;
  const escaped = path.replace(/["\\]/g, "\\$&").replace(/\n/g, "");
  return `url("${baseUrl}/${escaped}")`;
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
