import { useMemo, useState } from "react";
import { isObject, type JsonObject, toList, toObject } from "../../../src/shared/core/json.ts";
import { AnswerNotice } from "../AnswerNotice.tsx";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { useAnswer } from "../useAnswer.ts";
import { NamedChoices } from "./CollectionChoice.tsx";

/**
 * Lists saved collections and saved rules. The view that has opened the dialog gets those that the user has
 * ticked or unticked.
 */
export function CollectionsDialog({ window, viewer, configuration }: HostDialogProps) {
  const { selectedNodes, setIncludeInDynamicFilters: report } = configuration;
  const collections = useAnswer(viewer.server, "api/collections");
  const rules = useAnswer(viewer.server, "api/filters/dynamic");
  const all = useMemo(
    () => [
      ...toList<unknown>(collections.value).filter(isObject).map(collectionToItem),
      ...toList<unknown>(rules.value).filter(isObject).map(rulesToItem),
    ],
    [collections.value, rules.value],
  );
  const [changed, setChanged] = useState<readonly JsonObject[]>([]);
  const selectedKeys = toList<unknown>(selectedNodes).map((node) => makeUniqueKey(toObject(node)));
  const isChosen = (item: JsonObject) =>
    selectedKeys.includes(makeUniqueKey(item)) !== changed.includes(item);
  const toggle = (item: JsonObject) =>
    setChanged(
      changed.includes(item) ? changed.filter((other) => other !== item) : [...changed, item],
    );
  const apply = () => {
    if (typeof report !== "function") return;
    report(changed.map((item) => ({ ...item, selected: isChosen(item) })));
  };
  return (
    <PlainWindow
      title="Collections"
      window={window}
      draft={changed}
      isDisabled={changed.length === 0}
      onApply={apply}
    >
      <NamedChoices all={all} isSelected={isChosen} onToggle={toggle} />
      <AnswerNotice answers={[collections, rules]} />
    </PlainWindow>
  );
}

/** Collections and rules may have the same ids. This returns different texts for them. */
function makeUniqueKey({ collection, filterTreeFilter }: JsonObject): string {
  return `${toObject(collection).id} ${toObject(filterTreeFilter).filterId}`;
}

function collectionToItem({ categoryId, category, ...item }: JsonObject): JsonObject {
  const { id, name, dimName, keyName } = item;
  return {
    ...item,
    type: "collection",
    collectionSubType: "savedCollection",
    group: "widget",
    engineId: id,
    categoryId,
    collection: { id, categoryId, name },
    displayText: `${name} [${category}]`,
    keyDimText: dimName ?? keyName,
    keyDimensionGroupText: keyName,
  };
}

function rulesToItem(filter: JsonObject): JsonObject {
  const { filterId, categoryId, dynamicFilterName: name } = filter;
  const { keyId, keyDescription, label } = toObject(filter.keyDimension ?? filter.accumulateBy);
  const keyName = keyDescription ?? label;
  return {
    type: "dynamicFilter",
    collectionSubType: "dynamicFilter",
    group: "widget",
    id: filterId,
    keyId,
    keyName,
    name,
    isDynamic: true,
    isServerDynamic: true,
    displayText: name,
    keyDimText: keyName,
    keyDimensionGroupText: keyName,
    filterTreeFilter: { filterId, categoryId },
    members: [],
  };
}
