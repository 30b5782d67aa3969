import { useState } from "react";
import { CollectionChoice } from "./CollectionChoice.tsx";
import type { FilterItem } from "./FilterItem.ts";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

/** Saved collections of members. Its opener gets the chosen ones as filters. */
export function CollectionsDialog({ window, viewer, configuration }: HostDialogProps) {
  const [chosen, setChosen] = useState<readonly FilterItem[]>([]);
  const apply = () => {
    const items = chosen.map(({ id, categoryId, category, ...item }) => ({
      ...item,
      ...{ type: "collection", collectionSubType: "savedCollection", group: "widget" },
      ...{ engineId: id, categoryId, collection: { id, categoryId, name: item.name } },
      displayText: `${item.name} [${category}]`,
      keyDimText: item.dimName ?? item.keyName,
      keyDimensionGroupText: item.keyName,
    }));
    const { setIncludeInDynamicFilters: report } = configuration;
    if (typeof report === "function") report(items);
  };
  return (
    <PlainWindow
      title="Collections"
      window={window}
      isDisabled={chosen.length === 0}
      onApply={apply}
    >
      <CollectionChoice server={viewer.server} chosen={chosen} onChange={setChosen} />
    </PlainWindow>
  );
}
