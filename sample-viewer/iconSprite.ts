import { readFileSync } from "node:fs";
import type { Plugin } from "vite";
import { chartTypes } from "./chartTypes.ts";

const FILE = "resources/images/sprite.svg";

const readSharedIcon = (name: string) => readFileSync(`src/shared/ui/icons/${name}.svg`, "utf8");
const readWidgetIcon = (name: string) =>
  readFileSync(`src/client/widgets/icons/${name}.svg`, "utf8");
/** An icon that the phone client doesn't have, in the same style. */
const drawLineIcon = (path: string) =>
  `<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round">${path}</svg>`;

/** The icons, by the names that the views use. */
const makeIcons = (): Readonly<Record<string, string>> => ({
  uplevel_icon: readSharedIcon("uparrowg"),
  downlevel_icon: readSharedIcon("downarrowg"),
  graph_icon: readSharedIcon("graphviewg"),
  measure_icon: readSharedIcon("measure"),
  measures_icon: readSharedIcon("measure"),
  calendar_icon: readSharedIcon("calendar"),
  filters_icon: readSharedIcon("filterg"),
  filters_filled_in_icon: readSharedIcon("filterg").replace('fill="none"', 'fill="currentColor"'),
  search_icon: readSharedIcon("searchg"),
  menu_dots_icon: readSharedIcon("dots"),
  ...Object.fromEntries(
    Object.entries(chartTypes).flatMap(([type, { icon }]) =>
      icon ? [[icon, readWidgetIcon(type)]] : [],
    ),
  ),
  geo_icon: readWidgetIcon("geowidget"),
  text_icon: readWidgetIcon("content"),
  code_icon: readWidgetIcon("html"),
  image_icon: readWidgetIcon("image"),
  button_icon: readWidgetIcon("button"),
  tabs_icon: drawLineIcon(
    '<path d="M3.75 8.75h16.5v10H3.75ZM3.75 8.75v-3.5h6v3.5M9.75 5.25h5.5v3.5"/>',
  ),
  equiv_icon: drawLineIcon('<path d="M5 9.5h14M5 14.5h14"/>'),
  line_icon: drawLineIcon('<path d="M4 12h16"/>'),
  down_arrow_icon: drawLineIcon('<path d="m6 9.5 6 6 6-6"/>'),
  logout_icon: drawLineIcon('<path d="M13.5 4.75h-8v14.5h8M10 12h10M16.5 8.5 20 12l-3.5 3.5"/>'),
});

/** Serves the icons that the page and the views share, as a single file. Each icon has an id. */
export function iconSpritePlugin(): Plugin {
  const make = () => {
    const symbols = Object.entries(makeIcons()).map(([name, icon]) =>
      icon.trim().replace(/^<svg/, `<symbol id="${name}"`).replace(/svg>$/, "symbol>"),
    );
    return `<svg xmlns="http://www.w3.org/2000/svg">${symbols.join("\n")}</svg>`;
  };
  return {
    name: "orvane-icon-sprite",
    configureServer: ({ middlewares, config }) => {
      middlewares.use(`${config.base}${FILE}`, (_, response) => {
        response.setHeader("content-type", "image/svg+xml").end(make());
      });
    },
    generateBundle() {
      this.emitFile({ type: "asset", fileName: FILE, source: make() });
    },
  };
}
