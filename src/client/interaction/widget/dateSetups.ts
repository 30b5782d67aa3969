import { readText } from "../../../shared/core/readers.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Features } from "../../connection/Features.ts";
import { type ListedSetup, listDateSetups } from "../../widget-dialogs/dates/DateSetup.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { readTooltipData } from "./tooltipData.ts";

/**
 * The tooltip has one line for the dates of a date setup, and another one if they are compared with other
 * dates.
 */
const MAX_LINES = 2;

/**
 * Returns the date setups of a widget with their complete dates, which only the widget's tooltip contains. If
 * dates are missing there, returns the short labels of all setups.
 */
export function describeDateSetups(
  widget: Widget,
  texts: Texts,
  features: Features,
): readonly ListedSetup[] {
  const setups = listDateSetups(widget);
  const isMarkup = features.isServerNewerThan(8, 1, 0);
  // Remove this label, because the card already shows it.
  const heading = `<b>${texts.IDS_ST_DATE_RANGE}: </b><br />`;
  const completeDates = isMarkup
    ? readDateParagraphs(widget.tooltip.replace(heading, ""))
    : readDateLines(widget, texts);
  if (completeDates.length !== setups.length) return setups;
  return setups.map(({ index, label }, position) => ({
    index,
    label: completeDates[position] ?? label,
  }));
}

/** Parses markup without running its scripts or loading its images. */
function parseMarkup(markup: string): HTMLElement {
  return new DOMParser().parseFromString(markup, "text/html").body;
}

function readDateParagraphs(tooltip: string): readonly string[] {
  const dates = parseMarkup(tooltip).querySelector(".toolTipText-DateRange");
  if (!dates) return [];
  for (const lineBreak of dates.querySelectorAll("br")) lineBreak.replaceWith("\n");
  const paragraphs = [...dates.querySelectorAll("p")];
  return (paragraphs.length > 0 ? paragraphs : [dates]).map(({ textContent }) =>
    textContent.trim(),
  );
}

/**
 * Reads the dates from the tooltip of a server up to version 8.1.0. They are the lines from the label of the
 * dates to the next label.
 */
function readDateLines({ tooltip, tooltipData }: Widget, texts: Texts): readonly string[] {
  const heading = `${texts.IDS_ST_DATE_RANGE}:`;
  const sort = readText(readTooltipData(tooltipData)?.sortInfo);
  const lines = tooltip.split("<br />");
  const start = lines.findIndex((line) => line.includes(heading));
  if (start < 0) return [];
  const [first = "", ...others] = lines.slice(start);
  const end = others.findIndex((line) => line.includes(":"));
  const dates = [first.replace(heading, ""), ...(end < 0 ? others : others.slice(0, end))]
    .map((line) => parseMarkup(line).textContent.trim().replace(/,$/, "").trim())
    .filter((line) => line !== "" && !(sort && line.includes(sort)));
  return joinComparedDates(dates, texts.IDS_DL_VERSUS);
}

/** Joins the lines that belong to the same date setup, such as "May" and "vs. April". */
function joinComparedDates(lines: readonly string[], versus: string): readonly string[] {
  if (lines.length === 0) return [];
  const comparisonIndex = lines.findIndex((line) => line.includes(versus));
  const lineCount =
    comparisonIndex < 0 ? lines.length : comparisonIndex < MAX_LINES ? comparisonIndex + 1 : 1;
  return [
    lines.slice(0, lineCount).join("\n"),
    ...joinComparedDates(lines.slice(lineCount), versus),
  ];
}
