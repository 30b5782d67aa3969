import { isObject, type JsonObject, toObject } from "../../../shared/core/json.ts";
import { decodeUri, toUrl } from "../../../shared/core/links.ts";
import { type MapOf, readList, readMap, readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { DashboardResponse, WidgetAnswer } from "../../dashboard/DashboardResponse.ts";
import { backgroundImageAddressOf } from "../../layouts/grid/backgroundStyles.ts";
import { imageAddress } from "../../widgets/panes/addresses.ts";
import { type Backgrounds, listBackgroundImageNames, replaceBackgrounds } from "./backgrounds.ts";
import type { DashboardCopy } from "./DashboardCopy.ts";
import { embedUploadedImages, listUploadedImageNames } from "./uploadedImages.ts";

const FILE_TIMEOUT_MS = 5000;
/**
 * Browsers open up to six connections to a server. With more requests, some would wait for a free connection,
 * and could time out.
 */
const MAX_PARALLEL_REQUESTS = 4;

/**
 * Images and scripts of a dashboard as data URLs. The keys are the names that the dashboard uses for them.
 */
export type Files = MapOf<string>;

interface FetchedFiles {
  readonly files: Files;
  /**
   * The addresses of the scripts for views that a designer has programmed. These views are in frames, where
   * the service worker can't provide the scripts offline.
   */
  readonly customViewScripts: readonly string[];
}

/**
 * Loads the images and scripts of a dashboard. If a file can't be loaded, its older version from `olderFiles`
 * is used.
 */
export async function fetchFiles(
  app: App,
  dashboard: Backgrounds & Pick<DashboardResponse, "dashboardInfo">,
  olderFiles: Files = {},
  signal?: AbortSignal,
): Promise<FetchedFiles> {
  const { connection, device } = app;
  const { dashboardInfo, widgets = [] } = dashboard;
  const { description } = toObject(dashboardInfo);
  const hasCustomViews = widgets.some((widget) => widget.customVisualizationHTML);
  const customViewScripts = hasCustomViews ? device.app.customViewScripts : [];
  const addresses = new Map<string, string>();
  const add = (name: string, address = "") => {
    if (isUploadedImage(address, connection.baseUrl)) addresses.set(name, address);
  };
  for (const name of [...widgets.flatMap(listImages), ...listUploadedImageNames(description)]) {
    add(name, imageAddress(connection.baseUrl, name));
  }
  for (const name of listBackgroundImageNames(dashboard)) {
    add(String(name), backgroundImageAddressOf(name, connection.baseUrl));
  }
  for (const script of customViewScripts) {
    addresses.set(script, new URL(script, device.page.address).href);
  }
  const files = new Map<string, string>();
  const remaining = addresses.entries();
  const fetchNext = async () => {
    for (const [name, address] of remaining) {
      const file =
        (await connection.http.fetchAsDataUrl(address, FILE_TIMEOUT_MS, signal)) ??
        olderFiles[name];
      if (file) files.set(name, file);
    }
  };
  await Promise.all(Array.from({ length: MAX_PARALLEL_REQUESTS }, fetchNext));
  return { files: Object.fromEntries(files), customViewScripts };
}

/**
 * Replaces the names of images and scripts in a stored dashboard with their data URLs. If a file is missing,
 * its name stays, so that the browser can load it when there is a connection.
 */
export function embedFiles(copy: DashboardCopy): DashboardCopy {
  const files = new Map(Object.entries(readMap(readText)(copy.files) ?? {}));
  const fileOrName = (name: unknown) => files.get(String(name)) ?? name;
  const widgets = (copy.widgets ?? []).map((widget) => embedInWidget(widget, files));
  const { dashboardInfo } = copy;
  return {
    ...copy,
    ...(isObject(dashboardInfo) && {
      dashboardInfo: {
        ...dashboardInfo,
        description: embedUploadedImages(dashboardInfo.description, files),
      },
    }),
    ...replaceBackgrounds({ ...copy, widgets }, fileOrName),
    customViewScripts: readList(readText)(copy.customViewScripts)?.map(fileOrName),
  };
}

/**
 * Whether this is the address of an uploaded image, both before and after decoding. Designers can write any
 * other address into the HTML of a widget. The client would load that file with the user's rights, and
 * scripts in the HTML could read it.
 */
function isUploadedImage(address: string, baseUrl: string): boolean {
  const folder = toUrl(imageAddress(baseUrl, ""))?.href ?? "";
  const decoded = (decodeUri(address) ?? address).replace(/[?#]/g, "");
  return [address, decoded].every((each) => toUrl(each)?.href.startsWith(folder));
}

function listImages({ type, properties, customVisualizationHTML }: JsonObject): string[] {
  const { content, iconFile } = toObject(properties);
  const named = [isImage(type) ? readText(content) : undefined, readText(iconFile)];
  return [
    ...named.flatMap((name) => (name && !name.startsWith("data:") ? name : [])),
    ...listUploadedImageNames(content),
    ...listUploadedImageNames(customVisualizationHTML),
  ];
}

function embedInWidget(widget: WidgetAnswer, files: ReadonlyMap<string, string>): WidgetAnswer {
  const { type, properties, customVisualizationHTML } = widget;
  if (!isObject(properties)) return widget;
  const fileOrName = (name: unknown) => files.get(String(name)) ?? name;
  const { content, iconFile } = properties;
  return {
    ...widget,
    properties: {
      ...properties,
      ...(content !== undefined && {
        content: isImage(type) ? fileOrName(content) : embedUploadedImages(content, files),
      }),
      ...(iconFile !== undefined && { iconFile: fileOrName(iconFile) }),
    },
    ...(customVisualizationHTML !== undefined && {
      customVisualizationHTML: embedUploadedImages(customVisualizationHTML, files),
    }),
  };
}

function isImage(type: unknown): boolean {
  return String(type).toLowerCase() === "image";
}
