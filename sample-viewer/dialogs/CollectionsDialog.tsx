import { useState } from "react";
import { isObject } from "../../src/shared/core/json.ts";
import { isFilterItem } from "./FilterItem.ts";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";
import { useAnswer } from "./useAnswer.ts";

/** Saved collections of members. Its opener gets the chosen ones as filters. */
export function CollectionsDialog({ window, viewer, configuration }: HostDialogProps) {
  const [chosen, setChosen] = useState<ReadonlySet<unknown>>(new Set());
  const answer = useAnswer(viewer.server, "api/collections");
  const all = (Array.isArray(answer) ? answer : []).filter(isObject).filter(isFilterItem);
  const toggle = (id: unknown) => {
    const others = [...chosen].filter((other) => other !== id);
    setChosen(new Set(chosen.has(id) ? others : [...others, id]));
  };
  const apply = () => {
    const items = all
      .filter(({ id }) => chosen.has(id))
      .map(({ id, categoryId, category, ...item }) => ({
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
    <PlainWindow title="Collections" window={window} isDisabled={chosen.size === 0} onApply={apply}>
      <ul className="viewer-choices">
        {all.map(({ id, name, dimName, keyName }) => (
          <li key={String(id)}>
            <label>
              <input type="checkbox" checked={chosen.has(id)} onChange={() => toggle(id)} />
              {String(name)}
              <small>{String(dimName ?? keyName)}</small>
            </label>
          </li>
        ))}
      </ul>
    </PlainWindow>
  );
}
