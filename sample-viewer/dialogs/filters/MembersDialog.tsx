import { useEffect, useRef, useState } from "react";
import { isSameId, type WidgetId } from "../../../src/embedded/host/HostApi.ts";
import { isObject, toList, toObject } from "../../../src/shared/core/json.ts";
import { AnswerNotice } from "../AnswerNotice.tsx";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { useAnswer } from "../useAnswer.ts";
import { describeMembers, type FilterItem, isFilterItem } from "./FilterItem.ts";
import { MemberChoice } from "./MemberChoice.tsx";
import { makeFilter } from "./makeFilter.ts";

interface Dimension {
  readonly keyId: WidgetId;
  readonly dimId?: WidgetId | null;
  readonly displayText: string;
  readonly dimensionDescription: string;
}

const EMPTY_FILTER: FilterItem = { keyId: 1, members: [], isExclude: false };

/** Lets the user select members of a dimension. The view that has opened the dialog gets them as a filter. */
export function MembersDialog({ window, viewer, configuration }: HostDialogProps) {
  const { filterItem, filterItems, filterUpdateProxy, applyButtonText, disableApply } =
    configuration;
  const { useFilterItemSelections } = configuration;
  const existingFilter = isObject(filterItem) && isFilterItem(filterItem) ? filterItem : undefined;
  const [item, setItem] = useState(existingFilter ?? EMPTY_FILTER);
  const [isWaiting, setWaiting] = useState(false);
  const [message, setMessage] = useState<string>();
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  const dimensions = useAnswer(viewer.server, "api/keydimensions");
  const dimensionOptions = toList<Dimension>(dimensions.value);
  const selectedIndex = dimensionOptions.findIndex(
    ({ keyId, dimId }) => isSameId(keyId, item.keyId) && isSameId(dimId ?? -1, item.dimId ?? -1),
  );
  const selectDimension = (index: number) => {
    const { keyId = EMPTY_FILTER.keyId, dimId } = dimensionOptions[index] ?? {};
    setItem({ ...EMPTY_FILTER, keyId, ...(dimId != null && { dimId }) });
  };
  const apply = async () => {
    if (isWaiting) return;
    const { displayText, dimensionDescription } = dimensionOptions[selectedIndex] ?? {};
    const texts = { name: displayText, displayText: describeMembers(item), dimensionDescription };
    const onCreated = (filters: readonly object[]) => {
      // If the previous filter was made from rules, it stays, and the selected members are in a new one after
      // it.
      const newFilter = filters.at(-1);
      const { setFilters } = toObject(filterUpdateProxy);
      const changed = { ...newFilter, ...texts, selected: true };
      // With the strict data set, also pass on the other filters of the view, as other pages may do.
      const reportsAll = viewer.session.get("isStrict") === true && useFilterItemSelections;
      const others = reportsAll ? toList(filterItems).filter((other) => other !== filterItem) : [];
      if (typeof setFilters === "function") setFilters([...others, changed]);
    };
    setWaiting(true);
    setMessage(undefined);
    const failure = await makeFilter(viewer, {
      item,
      previous: existingFilter,
      otherFilters: filterItems,
      onCreated,
      // If the user has closed the window, the filter is no longer needed.
      isStillNeeded: () => isOpen.current,
    });
    if (failure === undefined) return window.close();
    setMessage(failure);
    setWaiting(false);
  };
  return (
    <PlainWindow
      title={existingFilter?.name ? `Members: ${existingFilter.name}` : "Members"}
      window={window}
      draft={item}
      message={message}
      applyText={typeof applyButtonText === "string" ? applyButtonText : "Apply"}
      // A new filter needs at least one member. An existing one can be emptied.
      isDisabled={disableApply === true || (!existingFilter && item.members.length === 0)}
      staysOpen
      onApply={() => void apply()}
    >
      {!existingFilter && (
        <label className="viewer-field">
          Members of
          <select
            value={selectedIndex}
            onChange={({ target }) => selectDimension(Number(target.value))}
          >
            {dimensionOptions.map(({ keyId, dimId, displayText }, index) => (
              <option key={`${keyId} ${dimId}`} value={index}>
                {displayText}
              </option>
            ))}
          </select>
        </label>
      )}
      {dimensions.failure && <AnswerNotice answers={[dimensions]} />}
      <MemberChoice
        key={`${item.keyId} ${item.dimId}`}
        item={item}
        server={viewer.server}
        // Ignore changes while the filter is being created, because it wouldn't contain them.
        onChange={(changed) => isWaiting || setItem(changed)}
      />
      {isWaiting && <output className="viewer-hint">{RESOURCES?.LOADING}</output>}
    </PlainWindow>
  );
}
