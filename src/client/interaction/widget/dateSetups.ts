import { readText } from "../../../shared/core/readers.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Features } from "../../connection/Features.ts";
import { type ListedSetup, listDateSetups } from "../../widget-dialogs/dates/DateSetup.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { readTooltipData } from "./tooltipData.ts";

/** A setup can compare its dates with those of the next line. */
const MOST_LINES = 2;

/** What each date setup of a widget stands for: in full, as far as its tooltip tells. */
export function describeDateSetups(
  widget: Widget,
  texts: Texts,
  features: Features,
): readonly ListedSetup[] {
  const listed = listDateSetups(widget);
  const isMarkup = features.checkSupportsMinimumServerAPI(8, 1, 0);
  // The line has a heading of its own.
  const heading = `<b>${texts.IDS_ST_DATE_RANGE}: </b><br />`;
  const found = isMarkup
    ? readParagraphs(widget.tooltip.replace(heading, ""))
    : readLines(widget, texts);
  if (found.length !== listed.length) return listed;
  return listed.map(({ index, label }, place) => ({ index, label: found[place] ?? label }));
}

/** Read in this way, nothing in it runs or is loaded. */
function readMarkup(markup: string): HTMLElement {
  return new DOMParser().parseFromString(markup, "text/html").body;
}

function readParagraphs(tooltip: string): readonly string[] {
  const dates = readMarkup(tooltip).querySelector(".toolTipText-DateRange");
  if (!dates) return [];
  for (const lineBreak of dates.querySelectorAll("br")) lineBreak.replaceWith("\n");
  const paragraphs = [...dates.querySelectorAll("p")];
  return (paragraphs.length > 0 ? paragraphs : [dates]).map(({ textContent }) =>
    textContent.trim(),
  );
}

/** Before version 8.1, the dates follow their heading in lines of their own, up to the next one. */
function readLines({ tooltip, tooltipData }: Widget, texts: Texts): readonly string[] {
  const heading = `${texts.IDS_ST_DATE_RANGE}:`;
  const sort = readText(readTooltipData(tooltipData)?.sortInfo);
  const lines = tooltip.split("<br />");
  const start = lines.findIndex((line) => line.includes(heading));
  if (start < 0) return [];
  const [first = "", ...others] = lines.slice(start);
  const end = others.findIndex((line) => line.includes(":"));
  const dates = [first.replace(heading, ""), ...(end < 0 ? others : others.slice(0, end))]
    .map((line) => readMarkup(line).textContent.trim().replace(/,$/, "").trim())
    .filter((line) => line !== "" && !(sort && line.includes(sort)));
  return joinCompared(dates, texts.IDS_DL_VERSUS);
}

/** Dates and those that they are compared with belong to one setup. */
function joinCompared(lines: readonly string[], versus: string): readonly string[] {
  if (lines.length === 0) return [];
  const compared = lines.findIndex((line) => line.includes(versus));
  const count = compared < 0 ? lines.length : compared < MOST_LINES ? compared + 1 : 1;
  return [lines.slice(0, count).join("\n"), ...joinCompared(lines.slice(count), versus)];
}
