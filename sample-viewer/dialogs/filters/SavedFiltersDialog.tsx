import { useState } from "react";
import { toList, toObject } from "../../../src/shared/core/json.ts";
import { AnswerNotice } from "../AnswerNotice.tsx";
import { findDialogWidget } from "../findDialogWidget.ts";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { useAnswer } from "../useAnswer.ts";
import { useSubmission } from "../useSubmission.ts";
import { findRuleFilter, listActiveFilters } from "./FilterItem.ts";
import { applyRules } from "./rules.ts";

/**
 * Lists the saved dynamic filters. The user can edit one, or apply it to a widget or, without a widget, to
 * the whole dashboard.
 */
export function SavedFiltersDialog({ window, viewer, configuration }: HostDialogProps) {
  const { dashboard, server } = viewer;
  const widget = findDialogWidget(dashboard, configuration);
  const answer = useAnswer(server, "api/filters/dynamic");
  const filters = toList(answer.value).map(toObject);
  const activeFilter = widget
    ? findRuleFilter(listActiveFilters(widget.record.get("filters")), "widget")
    : findRuleFilter(listActiveFilters(dashboard?.record.get("filterList")), "workspace");
  const [selectedId, setSelectedId] = useState(activeFilter?.filterTreeFilter?.filterId);
  const { isWaiting, message, submit } = useSubmission(server);
  const selected = filters.find(({ filterId }) => filterId === selectedId);

  const apply = async () => {
    const refusal = await applyRules(viewer, selected, widget?.id);
    if (!refusal) window.close();
    return refusal;
  };
  const edit = async () => {
    const path = `api/filters/get/dynamic/${selected?.categoryId}/${selected?.filterId}/`;
    const existingDynamicFilter = await server.fetchData(path);
    if (!viewer.windows.openWindows.includes(window)) return undefined;
    window.close();
    viewer.windows.openDialog({ type: "dynamicfilterbuilderdialog", existingDynamicFilter });
    return undefined;
  };
  return (
    <PlainWindow
      title={`Saved Dynamic Filters: ${widget?.title ?? dashboard?.name}`}
      window={window}
      message={message}
      isDisabled={!selected || isWaiting}
      staysOpen
      onApply={() => void submit(apply)}
      secondAction={
        <button type="button" disabled={!selected || isWaiting} onClick={() => void submit(edit)}>
          Edit …
        </button>
      }
    >
      <ul className="viewer-choices">
        {filters.map(({ filterId, dynamicFilterName }) => (
          <li key={String(filterId)}>
            <label>
              <input
                type="radio"
                name="saved-filter"
                checked={filterId === selectedId}
                onChange={() => setSelectedId(filterId)}
              />
              {String(dynamicFilterName)}
            </label>
          </li>
        ))}
      </ul>
      <AnswerNotice answers={[answer]} />
    </PlainWindow>
  );
}
