import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { TrellisLegend } from "./TrellisLegend.tsx";

const texts = await loadEmbeddedTexts("english");

test.each([
  ["the server's legend", [{ name: 2026 }, { name: 2025 }, null], [[{ series: [{ name: "A" }] }]]],
  ["the charts", null, [[{ series: [{ name: 2026 }] }, null], [{ series: [{ name: 2025 }] }]]],
])(
  "the legend contains series whose names are numbers, read from %s",
  async (_, trellisLegend, matrix) => {
    await render(
      <EmbeddedTextsProvider texts={texts}>
        <TrellisLegend trellisLegend={trellisLegend} trellisMatrix={matrix} />
      </EmbeddedTextsProvider>,
    );
    const names = page.getByRole("listitem").elements();
    expect(names.map(({ textContent }) => textContent)).toEqual(["2026", "2025"]);
  },
);

test("the legend lists series with the same name but different colours, each once for all charts", async () => {
  const series = [
    { name: "Sales", color: "rgb(1, 2, 3)" },
    { name: "Sales", color: "rgb(4, 5, 6)" },
  ];
  const { container } = await render(
    <EmbeddedTextsProvider texts={texts}>
      <TrellisLegend trellisLegend={null} trellisMatrix={[[{ series }, { series }]]} />
    </EmbeddedTextsProvider>,
  );
  const symbols = [...container.querySelectorAll<HTMLElement>(".legendSymbolTrellis")];
  expect(symbols.map(({ style }) => style.background)).toEqual(series.map(({ color }) => color));
});
