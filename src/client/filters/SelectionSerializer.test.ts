import { expect, test } from "vitest";
import { Features } from "../connection/Features.ts";
import { Filter } from "../widgets/Filter.ts";
import { decompressSelections, SelectionSerializer } from "./SelectionSerializer.ts";
import { selectionFields } from "./selections.ts";

const NAMES = ["Ghent", "München", '"},{"value":"', "a\u0001b\u0002c", "100 %"];

test.each([
  ["with collections", { privateCollections: true, globalFilterSets: true }],
  ["without collections", {}],
])(
  "the compressed selections contain everything that a request sends to a server %s",
  (_, flags) => {
    const features = new Features();
    features.flags = flags;
    const members = Array.from({ length: 1000 }, (_, index) => ({
      name: `${NAMES[index % NAMES.length]} ${index}`,
      value: `S-${index}`,
    }));
    const filters = [
      new Filter({ type: "filterWidget", group: "workspace", keyId: 1, dimId: 2, members }),
      new Filter({ type: "dimensionFilter", id: 3, selectedOptions: members }),
    ];
    const fields = selectionFields(filters, features);
    const { compressedText } = new SelectionSerializer().serialize(filters, features);
    expect(decompressSelections(compressedText, features)).toEqual(fields);
    const [sent] = Object.values(fields);
    expect(compressedText.length).toBeLessThan(0.6 * String(sent).length);
  },
);
