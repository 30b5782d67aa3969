import { UPLOADED_IMAGES } from "../dashboards/uploadedImages.ts";
import type { LibraryImage } from "./ImageLibrary.ts";

/** The colours in which a product is drawn. */
type Colours = readonly string[];

const draw = (width: number, height: number, drawing: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${drawing}</svg>`;

const product = (drawing: string) => draw(152, 112, drawing);

const armchair = ([a, b, c]: Colours) =>
  product(`<rect width="152" height="112" rx="2" fill="#dfe8e3"/>
  <path fill="#c9d6cf" d="M0 84h152v28H0z"/>
  <rect x="49" y="30" width="54" height="46" rx="14" fill="${a}"/>
  <rect x="38" y="50" width="17" height="34" rx="8" fill="${b}"/>
  <rect x="97" y="50" width="17" height="34" rx="8" fill="${b}"/>
  <rect x="52" y="60" width="48" height="19" rx="6" fill="${c}"/>
  <path stroke="#6f4f33" stroke-width="4" stroke-linecap="round" d="m49 85-3 10M103 85l3 10"/>`);

const lamp = ([a, b]: Colours) =>
  product(`<rect width="152" height="112" rx="2" fill="#23343d"/>
  <path stroke="#8ea0a9" stroke-width="1.5" d="M76 0v34"/>
  <circle cx="76" cy="56" r="38" fill="${a}" opacity=".14"/>
  <circle cx="76" cy="56" r="22" fill="${b}"/>
  <rect x="70" y="30" width="12" height="7" rx="2" fill="#b98d4b"/>`);

const plates = ([a, b]: Colours) =>
  product(`<rect width="152" height="112" rx="2" fill="#ece7e1"/>
  <ellipse cx="76" cy="62" rx="52" ry="34" fill="#d6cec4"/>
  <ellipse cx="76" cy="58" rx="50" ry="32" fill="${a}"/>
  <ellipse cx="76" cy="58" rx="34" ry="21" fill="${b}"/>
  <ellipse cx="76" cy="55" rx="19" ry="12" fill="#f6f2ec"/>`);

const tent = ([a, b]: Colours) =>
  product(`<rect width="152" height="112" rx="2" fill="#dbe6ea"/>
  <path fill="#9fb9a4" d="M0 82q40-12 152-4v34H0z"/>
  <path fill="${a}" d="m76 28 44 60H32z"/>
  <path fill="${b}" d="m76 28 14 60H62z"/>
  <path fill="#3b2a1c" d="m76 46 8 42H68z"/>`);

const blanket = ([a, b, c]: Colours) =>
  product(`<rect width="152" height="112" rx="2" fill="#e9ecee"/>
  <g>
  <rect x="30" y="22" width="92" height="68" rx="3" fill="${a}"/>
  <path stroke="${b}" stroke-width="5" d="M30 36h92M30 56h92M30 76h92"/>
  <path stroke="${c}" stroke-width="3" d="M46 22v68M76 22v68M106 22v68"/></g>`);

const banner = draw(
  152,
  38,
  `<rect width="152" height="38" rx="2" fill="#cfe4ee"/>
  <circle cx="122" cy="11" r="6" fill="#eda335"/>
  <path fill="#7fae77" d="M0 26q30-14 62-4t90-6v22H0z"/>
  <path fill="#4f8a52" d="M0 32q48-10 152-2v8H0z"/>`,
);

const tree = draw(
  96,
  128,
  `<rect width="96" height="128" rx="2" fill="#f0e9de"/>
  <path stroke="#77604a" stroke-width="4" d="M48 92V56"/>
  <g fill="#6f8f63">
  <circle cx="48" cy="42" r="20"/>
  <circle cx="33" cy="52" r="12"/>
  <circle cx="63" cy="52" r="12"/></g>
  <g fill="#87a679">
  <circle cx="42" cy="36" r="8"/>
  <circle cx="58" cy="45" r="7"/></g>
  <path fill="#c4704a" d="M32 88h32l-5 28H37z"/>
  <path fill="#d5825b" d="M30 86h36v7H30z"/>`,
);

const mark = draw(
  512,
  512,
  `<rect width="512" height="512" rx="112" fill="#0b6170"/>
  <path fill="none" stroke="#ffffff" stroke-width="44" stroke-linecap="round" d="M394.17 202.96A148 148 0 1 1 309.04 117.83"/>
  <path fill="#eda335" stroke="#eda335" stroke-width="13.20" stroke-linejoin="round" d="M373.21 138.79L249.72 337.63L240.62 271.38L174.37 262.28Z"/>`,
);

/**
 * The images by their paths, with their sizes in pixels. Some names contain characters that must be encoded.
 */
const drawings: readonly (readonly [
  path: string,
  drawing: string,
  width: number,
  height: number,
])[] = [
  ["Catalogue/armchair-green.svg", armchair(["#3f7d62", "#336850", "#4c9274"]), 1200, 900],
  ["Catalogue/armchair-rust.svg", armchair(["#a8553a", "#8c432c", "#bf6a4c"]), 1200, 900],
  ["Catalogue/pendant-opal.svg", lamp(["#f4d9a0", "#fbeccb"]), 1200, 900],
  ["Catalogue/pendant-steel.svg", lamp(["#c2ccd1", "#c2ccd1"]), 1200, 900],
  ["Catalogue/stoneware-set.svg", plates(["#8aa3ad", "#9db4bd"]), 1200, 900],
  ["Catalogue/stoneware-white.svg", plates(["#f3f1ee", "#e6e2dc"]), 1200, 900],
  ["Catalogue/tent-for-two.svg", tent(["#e08d3c", "#b96a23"]), 1024, 768],
  ["Catalogue/tent-family.svg", tent(["#3d8191", "#2b6473"]), 1024, 768],
  ["Catalogue/wool-throw.svg", blanket(["#b4574a", "#d98c7f", "#8c3e33"]), 1200, 900],
  ["Catalogue/wool-throw-sand.svg", blanket(["#cdb893", "#e5d8bf", "#a8936c"]), 1200, 900],
  ["Catalogue/garden-banner.svg", banner, 1600, 400],
  ["Catalogue/olive-tree-in-terracotta-pot.svg", tree, 900, 1200],
  ["Catalogue/Spring 2027/春の庭 #1.svg", banner, 1600, 400],
  ["Catalogue/Spring 2027/100% wool.svg", blanket(["#cdb893", "#e5d8bf", "#a8936c"]), 1200, 900],
  ["Logos/orvane-mark.svg", mark, 512, 512],
  ["Logos/2020/orvane-mark.svg", mark, 256, 256],
];

const TYPE = { type: "image/svg+xml" };

/** Returns the images of the sample dashboards, which are in the top folder, and those in the subfolders. */
export function makeSampleImages(): [path: string, picture: LibraryImage][] {
  return [
    ...Object.entries(UPLOADED_IMAGES).map(([name, drawing]): [string, LibraryImage] => [
      name,
      { content: new Blob([drawing], TYPE), isInUse: true },
    ]),
    ...drawings.map(([path, drawing, width, height]): [string, LibraryImage] => [
      path,
      { content: new Blob([drawing], TYPE), width, height },
    ]),
  ];
}
