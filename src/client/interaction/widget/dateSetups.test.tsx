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
    "reads two date setups from lines",
    "8.1.0",
    lines("Date Range: <b>May</b>,", "vs. April,", "June,"),
    two,
    ["May\nvs. April", "June"],
  ],
  [
    "leaves out the sort order after the dates",
    "8.1.0",
    lines("Date Range: May", "Sales, down"),
    ["A"],
    ["May"],
  ],
  [
    "reads lines without a comparison as one setup",
    "8.1.0",
    lines("Date Range: May", "June"),
    ["A"],
    ["May\nJune"],
  ],
  [
    "reads the comparison of the second setup",
    "8.1.0",
    lines("Date Range: May", "June", "vs. April"),
    two,
    ["May", "June\nvs. April"],
  ],
  ["reads each paragraph as a setup", "8.1.1", twice, two, ["May & June\nvs. April", "July"]],
  ["reads a single text as a setup", "8.2.0", markup("May vs. April"), ["A"], ["May vs. April"]],
  [
    "leaves out the label before the dates",
    "8.2.0",
    `<div class="toolTipText-DateRange">${heading}May</div>`,
    ["A"],
    ["May"],
  ],
  [
    "returns the short labels if the dates are lines instead of markup",
    "8.1.1",
    lines("Date Range: May", "vs. April"),
    ["A"],
    ["A"],
  ],
  ["returns the short labels if dates are missing", "8.2.0", markup("<p>May</p>"), two, two],
  ["returns the short labels if there are no dates", "8.1.0", "Measures: Sales", two, two],
])("%s (server version %s)", (_, version, tooltip, labels, expected) => {
  const features = new Features();
  features.setFlags({}, version);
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
