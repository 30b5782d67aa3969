import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { Features } from "../../connection/Features.ts";
import { Widget } from "../../widgets/Widget.ts";
import { describeDateSetups } from "./dateSetups.ts";

const texts = await loadTexts("english");
const lines = (...dates: string[]) => ["Measures: Sales", ...dates, "Filters: none"].join("<br />");
const heading = "<b>Date Range: </b><br />";
const markup = (dates: string) =>
  `${heading}<div class="toolTipText-DateRange">${dates}</div><p>More</p>`;
const twice = markup("<p>May &amp; June<br />vs. April</p><p><b>July</b></p>");
const two = ["First", "Second"];

test.each<[string, string, string, string[], string[]]>([
  [
    "lines",
    "8.1.0",
    lines("Date Range: <b>May</b>,", "vs. April,", "June,"),
    two,
    ["May\nvs. April", "June"],
  ],
  ["lines with their order", "8.1.0", lines("Date Range: May", "Sales, down"), ["A"], ["May"]],
  ["lines without a comparison", "8.1.0", lines("Date Range: May", "June"), ["A"], ["May\nJune"]],
  [
    "a comparison further down",
    "8.1.0",
    lines("Date Range: May", "June", "vs. April"),
    two,
    ["May", "June\nvs. April"],
  ],
  ["paragraphs", "8.1.1", twice, two, ["May & June\nvs. April", "July"]],
  ["one text", "8.2.0", markup("May vs. April"), ["A"], ["May vs. April"]],
  [
    "a text below its heading",
    "8.2.0",
    `<div class="toolTipText-DateRange">${heading}May</div>`,
    ["A"],
    ["May"],
  ],
  ["lines where markup is expected", "8.1.1", lines("Date Range: May", "vs. April"), ["A"], ["A"]],
  ["fewer than there are", "8.2.0", markup("<p>May</p>"), two, two],
  ["no dates at all", "8.1.0", "Measures: Sales", two, two],
])("%s from a server of version %s", (_, version, tooltip, labels, expected) => {
  const features = new Features();
  features.setFeatureMap({}, version);
  const dateSetupLabels = labels.map((label, origDateSetupIndex) => ({
    label,
    origDateSetupIndex,
  }));
  const widget = new Widget({
    id: 1,
    tooltip,
    tooltipData: { sortInfo: "Sales, down" },
    context: { dateSetupLabels },
  });
  const described = describeDateSetups(widget, texts, features);
  expect(described.map(({ label }) => label)).toEqual(expected);
});
