import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Button } from "../controls/Button.tsx";
import { CheckList } from "../controls/choices/CheckList.tsx";
import type { WidgetId } from "../host/HostApi.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../window/EditDialog.tsx";
import { ExceptionColumns } from "./ExceptionColumns.ts";
import "./exception-columns.css";

type Props = {
  hostContainer: HostWindow;
  sid: string;
  widgetId: WidgetId;
  openMeasuresDialog?: () => void;
  allowShowMeasuresButton?: boolean;
};

export const EditExceptionColumnsDialog = observer(function EditExceptionColumnsDialog(
  props: Props,
) {
  const { hostContainer, sid, widgetId, openMeasuresDialog, allowShowMeasuresButton } = props;
  const texts = useEmbeddedTexts();
  const [state] = useState(() => new ExceptionColumns(sid, widgetId));
  const close = () => hostContainer.onCalloutCancel();
  return (
    <EditDialog
      exchange={state.exchange}
      className="edit-exception-columns-dialog"
      classPrefix="edit-exception-columns-dialog"
      title={texts.EXCEPTION_COLUMNS}
      saveClassName="ok-btn"
      cancelClassName="cancel-btn"
      canSave={state.changedColumns.length > 0}
      draft={state.selectedIds}
      onSave={async () => {
        void state.save();
        return true;
      }}
      onClose={close}
    >
      <CheckList
        className="edit-exception-columns-checklist"
        label={texts.EXCEPTION_COLUMNS}
        items={state.columns}
        onChange={state.setSelectedColumns}
      />
      {allowShowMeasuresButton && (
        <div className="edit-exception-columns-measures-button-container">
          <Button
            ui="white"
            className="edit-measures-btn"
            text={texts.EDIT_MEASURES}
            handler={() => {
              openMeasuresDialog?.();
              close();
            }}
          />
        </div>
      )}
    </EditDialog>
  );
});
