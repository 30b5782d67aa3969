import { observer } from "mobx-react-lite";
import { createContext, type ReactNode, useState } from "react";
import type { WidgetId } from "../../host/HostApi.ts";
import type { HostWindow } from "../../host/hostPage.ts";
import { useRequiredContext } from "../../host/useRequiredContext.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../../window/EditDialog.tsx";
import { MultiSort } from "./MultiSort.ts";
import { SortAxis } from "./SortAxis.tsx";

const MultiSortContext = createContext<MultiSort | undefined>(undefined);

type StateProps = {
  /** The object that the grid has passed to `onMultiSortRequested`. */
  gridData: object;
  children?: ReactNode;
};

/** Provides the state of the sort dialog to `MultiSortView`. */
export function MultiSortState({ gridData, children }: StateProps) {
  const [state] = useState(() => new MultiSort(gridData));
  return <MultiSortContext value={state}>{children}</MultiSortContext>;
}

type Props = {
  hostContainer: HostWindow;
  widgetId: WidgetId;
  dashboardSid: string;
};

/** A dialog in which the user sorts a grid by several fields. */
export const MultiSortView = observer(function MultiSortView(props: Props) {
  const { hostContainer, widgetId, dashboardSid } = props;
  const texts = useEmbeddedTexts();
  const state = useRequiredContext(MultiSortContext, "MultiSortState");
  return (
    <EditDialog
      exchange={state.exchange}
      className="multi-sort-dialog-view"
      classPrefix="multi-sort"
      title={texts.CUSTOM_SORT}
      saveText={texts.IDS_BTN_APPLY_A}
      saveClassName="save-btn"
      cancelClassName="cancel-btn"
      canSave={state.canSave}
      draft={state.draft}
      onSave={() => state.saveSorts(widgetId, dashboardSid)}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      {(state.hasMultipleAxes ? [texts.ROW_SORT, texts.COLUMN_SORT] : [texts.ROW_SORT]).map(
        (name, axis) => (
          <SortAxis key={name} state={state} name={name} axisIndex={axis} />
        ),
      )}
    </EditDialog>
  );
});
