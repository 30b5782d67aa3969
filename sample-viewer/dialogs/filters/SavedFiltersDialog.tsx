import { useState } from "react";
import { toList, toObject } from "../../../src/shared/core/json.ts";
import { AnswerNotice } from "../AnswerNotice.tsx";
import { findSubject } from "../findSubject.ts";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { useAnswer } from "../useAnswer.ts";
import { useSubmission } from "../useSubmission.ts";
import { findRules, listInForce } from "./FilterItem.ts";
import { applyRules } from "./rules.ts";

/**
 * Lists the saved dynamic filters. The user can edit one, or apply it to a widget or, without a widget, to
 * the whole dashboard.
 */
export function SavedFiltersDialog({ window, viewer, configuration }: HostDialogProps) {
  const { dashboard, server } = viewer;
  const widget = findSubject(dashboard, configuration);
  const answer = useAnswer(server, "api/filters/dynamic");
  const filters = toList(answer.value).map(toObject);
  const inForce = widget
    ? findRules(listInForce(widget.record.get("filters")), "widget")
    : findRules(listInForce(dashboard?.record.get("filterList")), "workspace");
  const [chosenId, setChosenId] = useState(inForce?.filterTreeFilter?.filterId);
  const { isWaiting, message, submit } = useSubmission(server);
  const chosen = filters.find(({ filterId }) => filterId === chosenId);

  const apply = async () => {
    const refusal = await applyRules(viewer, chosen, widget?.id);
    if (!refusal) window.close();
    return refusal;
  };
  const edit = async () => {
    const path = `api/filters/get/dynamic/${chosen?.categoryId}/${chosen?.filterId}/`;
    const existingDynamicFilter = await server.send(path);
    if (!viewer.windows.open.includes(window)) return undefined;
    window.close();
    viewer.windows.openDialog({ type: "dynamicfilterbuilderdialog", existingDynamicFilter });
    return undefined;
  };
  return (
    <PlainWindow
      title={`Saved Dynamic Filters: ${widget?.title ?? dashboard?.name}`}
      window={window}
      message={message}
      isDisabled={!chosen || isWaiting}
      staysOpen
      onApply={() => void submit(apply)}
      otherWay={
        <button type="button" disabled={!chosen || isWaiting} onClick={() => void submit(edit)}>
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
                checked={filterId === chosenId}
                onChange={() => setChosenId(filterId)}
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
