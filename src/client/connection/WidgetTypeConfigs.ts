import { isObject, type JsonObject } from "../../shared/core/json.ts";
import {
  type Reader,
  readJsonObject,
  readList,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";

/** An item in the menu of widgets of one type, or an option within such an item. */
interface MenuItem {
  readonly name: string;
  readonly display?: string;
  /** The modes of a widget in which the option is available, such as `{ chart: true, grid: false }`. */
  readonly visibility?: JsonObject;
  readonly options?: readonly MenuItem[];
}

export interface WidgetTypeConfig {
  readonly propertyMenu?: readonly MenuItem[];
  /** Which features of explore mode these widgets have. A truthy value turns a feature on. */
  readonly toolkitSectionConfigs?: JsonObject;
  readonly toolkitSubsectionConfigs?: JsonObject;
  /**
   * The layouts of rows and columns that users can select for grids. The format depends on the server's
   * version.
   */
  readonly availableGroupViews?: readonly JsonObject[];
}

/** What users may do with widgets, by widget type in lower case. */
export type WidgetTypeConfigs = { readonly [kind: string]: WidgetTypeConfig };

const readMenuItem: Reader<MenuItem> = readObject<MenuItem>(
  {
    name: readTextOrNumber,
    display: readText,
    visibility: readJsonObject,
    options: (data) => readList(readMenuItem)(data),
  },
  "name",
);
const readConfig = readObject<WidgetTypeConfig>({
  propertyMenu: readList(readMenuItem),
  toolkitSectionConfigs: readJsonObject,
  toolkitSubsectionConfigs: readJsonObject,
  availableGroupViews: readList(readJsonObject),
});

export const readWidgetTypeConfigs: Reader<WidgetTypeConfigs> = (data) => {
  if (!isObject(data)) return undefined;
  const configs = Object.entries(data).map(([type, config]) => [
    type.toLowerCase(),
    readConfig(config) ?? {},
  ]);
  return Object.fromEntries(configs);
};

export function getWidgetTypeConfig(
  configs: WidgetTypeConfigs = {},
  widgetType: string,
): WidgetTypeConfig | undefined {
  return Object.hasOwn(configs, widgetType) ? configs[widgetType] : undefined;
}

/** Finds menu items, or options within them, by a path such as "actionMenu.exploreMode". */
export function findMenuItems(
  configs: WidgetTypeConfigs,
  widgetType: string,
  path: string,
): readonly MenuItem[] {
  const [first, ...others] = path.split(".");
  const menu = getWidgetTypeConfig(configs, widgetType)?.propertyMenu ?? [];
  const named = menu.filter(({ name }) => name === first);
  return others.reduce(
    (items, itemName) =>
      items.flatMap(({ options = [] }) => options).filter(({ name }) => name === itemName),
    named,
  );
}

/** Returns the options of a menu item that are available in this mode of a widget, such as "chart". */
export function getPropertyMenuOptions(
  configs: WidgetTypeConfigs,
  widgetType: string,
  mode: string,
  itemPath: string,
): readonly MenuItem[] {
  const [item] = findMenuItems(configs, widgetType, itemPath);
  return (item?.options ?? []).filter(({ visibility }) => visibility?.[mode] === true);
}
