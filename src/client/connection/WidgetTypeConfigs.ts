import { isObject, type JsonObject } from "../../shared/core/json.ts";
import {
  type Reader,
  readJsonObject,
  readList,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";

/** An action for widgets of a type, or one of its options. */
interface MenuItem {
  readonly name: string;
  readonly display?: string;
  /** Whether the option is available, by the mode of the widget. */
  readonly visibility?: JsonObject;
  readonly options?: readonly MenuItem[];
}

export interface WidgetTypeConfig {
  readonly propertyMenu?: readonly MenuItem[];
  /** What explore mode offers for these widgets. Any truthy value counts as available. */
  readonly toolkitSectionConfigs?: JsonObject;
  readonly toolkitSubsectionConfigs?: JsonObject;
  /** The ways to arrange their grids in rows and columns. The format depends on the server's version. */
  readonly availableGroupViews?: readonly JsonObject[];
}

/** What users may do with widgets, by widget type in lower case. */
export type WidgetTypeConfigs = { readonly [kind: string]: WidgetTypeConfig };

const readMenuItem: Reader<MenuItem> = readObject<MenuItem>(
  {
    name: readTextOrNumber,
    display: readText,
    visibility: readJsonObject,
    options: (given) => readList(readMenuItem)(given),
  },
  "name",
);
const readConfig = readObject<WidgetTypeConfig>({
  propertyMenu: readList(readMenuItem),
  toolkitSectionConfigs: readJsonObject,
  toolkitSubsectionConfigs: readJsonObject,
  availableGroupViews: readList(readJsonObject),
});

export const readWidgetTypeConfigs: Reader<WidgetTypeConfigs> = (given) => {
  if (!isObject(given)) return undefined;
  const configs = Object.entries(given).map(([type, config]) => [
    type.toLowerCase(),
    readConfig(config) ?? {},
  ]);
  return Object.fromEntries(configs);
};

export function getWidgetTypeConfig(
  configs: WidgetTypeConfigs = {},
  kind: string,
): WidgetTypeConfig | undefined {
  return Object.hasOwn(configs, kind) ? configs[kind] : undefined;
}

/** Finds menu items, or options within them, by a path such as "actionMenu.exploreMode". */
export function findMenuItems(
  configs: WidgetTypeConfigs,
  kind: string,
  path: string,
): readonly MenuItem[] {
  const [first, ...others] = path.split(".");
  const menu = getWidgetTypeConfig(configs, kind)?.propertyMenu ?? [];
  const named = menu.filter(({ name }) => name === first);
  return others.reduce(
    (items, wanted) =>
      items.flatMap(({ options = [] }) => options).filter(({ name }) => name === wanted),
    named,
  );
}

/** The options of a menu item that are available in this mode. */
export function getPropertyMenuOptions(
  configs: WidgetTypeConfigs,
  kind: string,
  mode: string,
  menuItem: string,
): readonly MenuItem[] {
  const [item] = findMenuItems(configs, kind, menuItem);
  return (item?.options ?? []).filter(({ visibility }) => visibility?.[mode] === true);
}
