import type { App } from "../../app/App.ts";
import { isObject, type JsonObject, toObject } from "../../core/json.ts";
import { readText } from "../../core/readers.ts";
import { backgroundAddressOf } from "../../layouts/grid/background.ts";
import { imageAddress } from "../../widgets/panes/addresses.ts";
import { type Backgrounds, listBackgrounds, renameBackgrounds } from "./backgrounds.ts";

const PATIENCE_MS = 5000;
/** A reference to an uploaded picture within markup, however it leads to the server. */
const REFERENCE = /[^\s"'(=]*UploadedImages\/([^\s"')<>]+)/gi;

interface Embedded extends Backgrounds {
  readonly widgets: readonly JsonObject[];
  /** What custom views find loaded, as data addresses: a frame of theirs is served by no worker. */
  readonly customViewScripts: readonly string[];
}

/**
 * Puts the pictures of a dashboard into the places where they are named, as data addresses. What does
 * not come keeps its address, and may still be had when there is a line.
 */
export async function embedFiles(app: App, dashboard: Backgrounds): Promise<Embedded> {
  const { connection, device } = app;
  const { widgets = [] } = dashboard;
  const names = new Set(widgets.flatMap(listPictures));
  const fetchAll = async (addresses: ReadonlyMap<string, string>) => {
    const fetched = [...addresses].map(async ([name, address]) => {
      const file = await connection.http.fetchFile(address, PATIENCE_MS);
      return [name, file] as const;
    });
    return new Map(await Promise.all(fetched));
  };
  const addressOf = (name: string) => imageAddress(connection.baseUrl, name);
  const hasCustomViews = widgets.some((widget) => widget.customVisualizationHTML);
  const scripts = hasCustomViews ? device.app.customViewScripts : [];
  const grounds = listBackgrounds(dashboard).flatMap((name) => {
    const address = backgroundAddressOf(name, connection.baseUrl);
    return address ? [[String(name), address] as const] : [];
  });
  const [pictures, backgrounds, loaded] = await Promise.all([
    fetchAll(new Map([...names].map((name) => [name, addressOf(name)]))),
    fetchAll(new Map(grounds)),
    fetchAll(new Map(scripts.map((script) => [script, new URL(script, device.page.address).href]))),
  ]);
  const embedded = { ...dashboard, widgets: widgets.map((widget) => embed(widget, pictures)) };
  return {
    ...renameBackgrounds(embedded, (name) => backgrounds.get(String(name)) ?? name),
    customViewScripts: scripts.map((script) => loaded.get(script) ?? script),
  };
}

function listPictures({ type, properties, customVisualizationHTML }: JsonObject): string[] {
  const { content, iconFile } = toObject(properties);
  const markup = `${readText(content) ?? ""} ${readText(customVisualizationHTML) ?? ""}`;
  const named = [isImage(type) && readText(content), readText(iconFile)];
  const referred = [...markup.matchAll(REFERENCE)].map(([, name = ""]) => decode(name));
  return [...named.filter((name) => name && !name.startsWith("data:")), ...referred] as string[];
}

function embed(widget: JsonObject, pictures: ReadonlyMap<string, string | undefined>): JsonObject {
  const { type, properties, customVisualizationHTML } = widget;
  if (!isObject(properties)) return widget;
  const inMarkup = (markup: unknown) =>
    readText(markup)?.replace(REFERENCE, (found, name) => pictures.get(decode(name)) ?? found) ??
    markup;
  const byName = (name: unknown) => pictures.get(String(name)) ?? name;
  const { content, iconFile } = properties;
  return {
    ...widget,
    properties: {
      ...properties,
      ...(content !== undefined && {
        content: isImage(type) ? byName(content) : inMarkup(content),
      }),
      ...(iconFile !== undefined && { iconFile: byName(iconFile) }),
    },
    ...(customVisualizationHTML !== undefined && {
      customVisualizationHTML: inMarkup(customVisualizationHTML),
    }),
  };
}

function isImage(type: unknown): boolean {
  return String(type).toLowerCase() === "image";
}

function decode(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
