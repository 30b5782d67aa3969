import { toList, toObject } from "../../../src/shared/core/json.ts";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { useAnswer } from "../useAnswer.ts";

/** The dynamic filters that the server keeps. Each opens with its rules. */
export function SavedFiltersDialog({ window, viewer }: HostDialogProps) {
  const answer = useAnswer(viewer.server, "api/filters/dynamic");
  const edit = async (categoryId: unknown, filterId: unknown) => {
    const path = `api/filters/get/dynamic/${categoryId}/${filterId}/`;
    const existingDynamicFilter = await viewer.server.ask(path);
    if (!existingDynamicFilter) return;
    window.close();
    viewer.windows.openDialog({ type: "dynamicfilterbuilderdialog", existingDynamicFilter });
  };
  return (
    <PlainWindow title="Saved Dynamic Filters" window={window}>
      <ul className="viewer-choices">
        {toList(answer)
          .map(toObject)
          .map(({ categoryId, filterId, dynamicFilterName }) => (
            <li key={String(filterId)}>
              <button type="button" onClick={() => void edit(categoryId, filterId)}>
                {String(dynamicFilterName)}
              </button>
            </li>
          ))}
      </ul>
    </PlainWindow>
  );
}
