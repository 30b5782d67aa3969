import { isObject, type JsonObject } from "../../shared/core/json.ts";
import {
  type Reader,
  readJsonObject,
  readList,
  readObject,
  readText,
  readWord,
} from "../../shared/core/readers.ts";

/** One thing that can be done with widgets of a type, or a choice that it offers. */
interface MenuItem {
  readonly name: string;
  readonly display?: string;
  /** By the mode of the widget, whether the choice is there. */
  readonly visibility?: JsonObject;
  readonly options?: readonly MenuItem[];
}

export interface WidgetTypeConfig {
  readonly propertyMenu?: readonly MenuItem[];
  /** What explore mode offers for them; "set" is whatever counts as true. */
  readonly toolkitSectionConfigs?: JsonObject;
  readonly toolkitSubsectionConfigs?: JsonObject;
  /** How their grids can be turned. The form varies with the server's version. */
  readonly availableGroupViews?: readonly JsonObject[];
}

/** What the server lets users do with widgets, by their type in lower case. */
export type WidgetTypeConfigs = { readonly [kind: string]: WidgetTypeConfig };

const readMenuItem: Reader<MenuItem> = readObject<MenuItem>(
  {
    name: readWord,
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

/** The menu items, or the options within them, that a path such as "actionMenu.exploreMode" names. */
export function queryWidgetTypeConfigForMenuItemByPath(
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

/** What a menu item offers while the widget is in this mode. */
export function getPropertyMenuOptions(
  configs: WidgetTypeConfigs,
  kind: string,
  mode: string,
  menuItem: string,
): readonly MenuItem[] {
  const [item] = queryWidgetTypeConfigForMenuItemByPath(configs, kind, menuItem);
  return (item?.options ?? []).filter(({ visibility }) => visibility?.[mode] === true);
}
