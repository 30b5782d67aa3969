import { expect, test } from "vitest";
import type { JsonObject } from "../../../shared/core/json.ts";
import { loadTexts } from "../../../shared/text/texts.ts";
import { Widget } from "../../widgets/Widget.ts";
import { readAvailableMeasures } from "./availableMeasures.ts";
import {
  displayTextOf,
  generateMeasureParams,
  isSameMeasure,
  readMeasureEntries,
} from "./measureEntries.ts";
import { groupSelectedMeasures } from "./selectedMeasures.ts";

const texts = await loadTexts("english");
const read = (...parameterResponses: unknown[]) => readMeasureEntries({ parameterResponses }) ?? [];

test.each<[string, JsonObject, JsonObject]>([
  [
    "a measure with another type name",
    { type: "dataField", measureId: 7 },
    { type: "measure", measureId: 7 },
  ],
  ["a dimension", { type: "dimension", keyId: 12, dimId: 3 }, { keyId: 12, dimId: 3 }],
  [
    "a description",
    { type: "description", keyId: 12, keyDescriptionIndex: 0, keyDescId: 5 },
    { keyId: 12, keyDescriptionIndex: 0, keyDescId: 0 },
  ],
  ["a group", { type: "group", seriesId: "1" }, { seriesId: "1", customFieldName: null }],
  ["a custom field", { type: "customField", customFieldId: 4 }, { customId: 4, customFieldId: 4 }],
])("%s is sent in the format that the server expects", (_, given, expected) => {
  const [params] = read(given).map(generateMeasureParams);
  expect(params).toMatchObject({ isHidden: null, isAdded: true, ...expected });
});

test("an available measure is recognised in the server's list", () => {
  const tree = {
    children: [
      {
        name: "Product",
        children: [
          { name: "Colour", type: "keyDescription", keyId: 2, keyDescId: 0, cubeId: 1 },
          { name: "Gone", type: "keyDescription", keyId: 2, keyDescId: 1, hideOnFiltered: true },
        ],
      },
      { name: "Empty", children: [] },
    ],
  };
  const [folder, ...others] = readAvailableMeasures(tree);
  expect(others).toEqual([]);
  const [chosen, ...more] = folder?.children ?? [];
  expect(more).toEqual([]);
  const [listed] = read({ type: "description", keyId: 2, keyDescriptionIndex: 0, groupId: 1 });
  expect(listed && chosen && isSameMeasure(listed, chosen.entry, false)).toBe(true);
  expect(listed && chosen && isSameMeasure(listed, chosen.entry, true)).toBe(false);
});

test.each<[JsonObject, string]>([
  [{ type: "measure", fieldName: "Sales" }, "Sales"],
  [{ type: "measure", fieldName: "Sales", customFieldName: "Mine" }, "Mine (Sales)"],
  [{ type: "dimension", description: "Region", customFieldName: "Area" }, "Area (Region)"],
  [{ type: "customField", fieldName: "x", customFieldName: "Ratio" }, "Ratio"],
  [{ type: "exception", exceptionType: "PercentPassed" }, "% Passed"],
  [{ type: "exception", exceptionType: "late" }, "late"],
])("the entry %o has the text %s", (entry, expected) => {
  expect(displayTextOf(entry, texts)).toBe(expected);
});

test("each group of dates contains each measure once, without its children", () => {
  const measure = (measureId: number, groupId: number, more = {}) => ({
    type: "measure",
    measureId,
    groupId,
    fieldName: `${measureId}`,
    ...more,
  });
  const entries = read(
    { type: "group", seriesId: "2", description: "Last year", dateSetupId: 0 },
    measure(1, 2),
    measure(1, 9),
    { type: "group", seriesId: 1, description: "This year" },
    measure(1, 1),
    measure(1, 1),
    measure(3, 1, { parentId: 1 }),
    measure(2, 1, { parentId: null }),
  );
  const groups = groupSelectedMeasures(entries, new Widget({ type: "multiComparative" }), false);
  const describe = ({ name, rows }: (typeof groups)[number]) =>
    [name, ...rows.map(({ fieldName }) => fieldName)].join(" ");
  expect(groups.map(describe)).toEqual(["This year 1 2", "Last year 1", " 1"]);
  expect(groups.map(({ dateSetupId }) => dateSetupId)).toEqual([undefined, "0", undefined]);
});
