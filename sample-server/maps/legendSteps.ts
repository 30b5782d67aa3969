/** The legend for the change since last year, in percent, with the colours of the regions on maps. */
export const GROWTH_STEPS = [
  { below: -5, label: "Below -5%", color: "#c0533f" },
  { below: -1, label: "-5% to -1%", color: "#e6a58d" },
  { below: 1, label: "-1% to 1%", color: "#f1e9c8" },
  { below: 5, label: "1% to 5%", color: "#a3cfa8" },
  { below: Number.POSITIVE_INFINITY, label: "5% and more", color: "#4d9a6e" },
] as const;

/** The width of a store on maps, in pixels, for each step of the legend. */
export const SIZE_STEPS = [10, 16, 24] as const;
export const STORE_COLOR = "#1d5b73";

type LegendSteps = ReadonlyMap<string, number>;

/** The address of an image contains the steps, so that the map service needs no figures. */
export function encodeSteps(steps: LegendSteps): string {
  return [...steps].map(([hostCode, step]) => `${hostCode}:${step}`).join(";");
}

export function decodeSteps(text = ""): LegendSteps {
  return new Map(
    text.split(";").map((pair) => {
      const [hostCode = "", step] = pair.split(":");
      return [hostCode, Number(step)];
    }),
  );
}
