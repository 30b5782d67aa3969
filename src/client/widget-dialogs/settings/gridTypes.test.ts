import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { listGridTypes } from "./gridTypes.ts";

const texts = await loadTexts("english");
const list = (views: Parameters<typeof listGridTypes>[0], isListOn: boolean) =>
  listGridTypes(views, isListOn, texts).map((type) => Object.values(type).join(" | "));

test("without `multiBy`, each grid type is also offered with rows and columns swapped", () => {
  const views = [
    { item1: "Standard", item2: "firstBy", item3: "measure", item4: false },
    { item1: "Dates", item2: "date", item3: "measure", item4: null },
    { item1: "List", item2: "keyList", item3: "measure", item4: true },
  ];
  expect(list(views, false)).toEqual([
    "Standard | firstBy | measure",
    "Swapped | measure | firstBy",
    "Dates | date | measure",
    "Dates Swapped | measure | date",
  ]);
  expect(list(views, true)).toEqual([
    "List | keyList | measure",
    "List Swapped | measure | keyList",
  ]);
});

test("a widget about a key list uses the separate axes that the server may send for it", () => {
  const views = [
    {
      title: "Standard",
      rowsGroupedBy: "firstBy",
      columnsGroupedBy: "measure",
      RowsGroupedByForKeyList: "keyList",
    },
  ];
  expect(list(views, false)).toEqual(["Standard | firstBy | measure"]);
  expect(list(views, true)).toEqual(["Standard | keyList | measure"]);
});
