/** The layouts that the wizard offers, in this order. `id` is the `data-item-id` of the option. */
export const LAYOUT_OPTIONS = [
  { layoutType: "l1", id: "one", text: "1" },
  { layoutType: "l2x1", id: "two", text: "2x1" },
  { layoutType: "l3x1", id: "nine", text: "3x1" },
  { layoutType: "l4x1", id: "eleven", text: "4x1" },
  { layoutType: "l2x1v", id: "three", text: "2x1 tall" },
  { layoutType: "l3x1v", id: "twelve", text: "3x1 tall" },
  { layoutType: "l4x1v", id: "thirteen", text: "4x1 tall" },
  { layoutType: "l2x1h", id: "four", text: "2x1 wide" },
  { layoutType: "l2x2", id: "five", text: "2x2" },
  { layoutType: "l3x2", id: "ten", text: "3x2" },
  { layoutType: "l3x2a", id: "six", text: "3x2a" },
  { layoutType: "l3x2b", id: "seven", text: "3x2b" },
  { layoutType: "l3x3", id: "eight", text: "3x3" },
];

/**
 * The background colours that the wizard offers. `BACKGROUND_COLOR_NAMES` lists their names in the same
 * order.
 */
export const BACKGROUND_COLORS = [
  "#FFFFFF",
  "#E2E6EE",
  "#96A4B4",
  "#4490CC",
  "#000000",
  "#FF665F",
  "#FF0000",
  "#F89ABE",
  "#F8979D",
  "#F76A55",
  "#C8B19B",
  "#9A8677",
  "#746357",
  "#524742",
  "#65D0F2",
  "#7BA8D5",
  "#8494C6",
  "#8882B9",
  "#A486BC",
  "#C08DBC",
];
