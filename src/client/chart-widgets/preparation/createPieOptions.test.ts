import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import type { TappedMember } from "../../widgets/TappedMember.ts";
import { Widget } from "../../widgets/Widget.ts";
import { ChartContent } from "../ChartContent.ts";
import { toPointRecord } from "../chartMembers.ts";
import { findExplodedSlice } from "./createPieOptions.ts";

const texts = await loadTexts("english");

const data = [
  { y: 3, name: "North", hostCode: "N", memberPath: [{ hostCode: "N", description: "North" }] },
  { y: 2, name: "South", hostCode: "S", x: 1 },
  { y: 1, name: "Others", isHostCodePersistent: false },
];

function open(series: object = {}, properties: object = {}, widgetInfo: object = {}) {
  const host = createSampleHost(texts);
  const chart = { widgetInfo, series: [{ type: "pie", data, ...series }] };
  const content = new ChartContent(new Widget({ id: 7, type: "mix", chart, properties }), host);
  content.resize(300, 200);
  const taps: TappedMember[] = [];
  host.events.on("membertap", (_, member) => taps.push(member));
  const tap = (index: number) =>
    content.handleTap({ kind: "point", series: 0, index, x: 0, y: 0 }, { x: 0, y: 0 });
  const pulled = () => findExplodedSlice(content.drawingInput?.options ?? {});
  return { content, taps, tap, pulled };
}

test("a tap on a slice reports its member and pulls it out, and another tap pushes it back", () => {
  const { taps, tap, pulled, content } = open();
  expect(pulled()).toBe(1);
  const after = [0, 0, 2].map((slice) => {
    tap(slice);
    return pulled();
  });
  expect(after).toEqual([0, undefined, 2]);
  expect(taps).toMatchObject([
    { name: "North", hostCode: "N", drillActions: [{ hostCode: "N" }] },
    { name: "North" },
    { name: "Others", hostCode: undefined },
  ]);
  content.widget.chart = { ...content.widget.chart };
  expect(pulled()).toBe(1);
});

test("the focused slice stays in the pie if the server disables highlighting", () => {
  expect(open({}, {}, { disableFocusHighlighting: true }).pulled()).toBeUndefined();
});

test.each([
  [
    [-3, 0, -1, null],
    [3, 0, 1, null],
  ],
  [
    [-3, 5],
    [-3, 5],
  ],
])("negative values have slices if no value is positive: %j", (values, sizes) => {
  const { content, taps, tap } = open({ data: values });
  const drawn = content.chartOptions.series?.[0]?.data?.map((point) => toPointRecord(point).y);
  expect(drawn).toEqual(sizes);
  expect(content.isEmpty).toBe(false);
  tap(0);
  expect(taps[0]?.dataFields).toMatchObject([{ fieldValue: "-3" }]);
});

test("the legend shows the colour of each slice, and the focused one in bold", () => {
  const paging = { selectedIndex: 1, pageSize: 10 };
  const { content } = open({}, {}, { paging, focusHostCode: "S" });
  content.toggleSeriesVisibility(0, 0);
  expect(content.legend).toMatchObject([
    { name: "North", color: "#5179D6", isHidden: true, isFocused: false },
    { name: "South", color: "#66CC66", isHidden: false, isFocused: true },
    { name: "Others", color: "#EF2F41", isHidden: false, isFocused: false },
  ]);
  const nobody = open({}, {}, { paging: { ...paging, selectedIndex: -1 }, focusHostCode: "S" });
  expect(nobody.content.legend.some(({ isFocused }) => isFocused)).toBe(false);
});

test.each([
  [{ stacking: "normal" }, {}, { innerSize: "30%" }],
  [{ stacking: "normal" }, { doughnutHoleSize: 55 }, { innerSize: "55%" }],
  [{ type: "funnel" }, {}, { neckWidth: "20%" }],
])("a series %j with the properties %j gets %j", (series, properties, expected) => {
  expect(open(series, properties).content.chartOptions.series?.[0]).toMatchObject(expected);
});
