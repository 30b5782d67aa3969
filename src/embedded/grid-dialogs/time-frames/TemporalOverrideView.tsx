import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Select } from "../../controls/choices/Select.tsx";
import type { HostRecord } from "../../host/HostApi.ts";
import type { HostWindow } from "../../host/hostPage.ts";
import { getWidgetId } from "../../host/widgets.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../../window/EditDialog.tsx";
import { TemporalOverride } from "./TemporalOverride.ts";
import "./temporal-override.css";

type Props = {
  hostContainer: HostWindow;
  widgetRecord: HostRecord;
  dataIndex: string;
  dashboardSid: string;
};

/** A dialog in which the user selects the dates that one column compares, instead of those of its widget. */
export const TemporalOverrideView = observer(function TemporalOverrideView(props: Props) {
  const { hostContainer, widgetRecord, dataIndex, dashboardSid } = props;
  const texts = useEmbeddedTexts();
  const [state] = useState(() => {
    return new TemporalOverride({ widgetId: getWidgetId(widgetRecord), dashboardSid, dataIndex });
  });
  const { options, currentTimeFrame = null, previousTimeFrame = null } = state;
  return (
    <EditDialog
      exchange={state.exchange}
      className="temporal-override-dialog-view"
      classPrefix="temporal-override"
      title={texts.OVERRIDE_TIME_FRAMES}
      saveClassName="ok-btn"
      cancelClassName="cancel-btn"
      canSave={currentTimeFrame !== null && previousTimeFrame !== null}
      draft={[state.selectedThis, state.selectedLast]}
      onSave={state.save}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <p>{texts.SELECT_TIME_FRAME_OVERRIDE}</p>
      <div className="temporal-override-This">
        <label htmlFor="temporal-override-this">{texts.THIS_TIME_FRAME_1}</label>
        <Select
          id="temporal-override-this"
          className="temporal-override-this-time-frame-select"
          options={options}
          value={currentTimeFrame}
          onSelectionChange={state.selectCurrentTimeFrame}
        />
      </div>
      <div className="temporal-override-Last">
        <label htmlFor="temporal-override-last">{texts.LAST_TIME_FRAME_2}</label>
        <Select
          id="temporal-override-last"
          className="temporal-override-last-time-frame-select"
          options={options}
          value={previousTimeFrame}
          onSelectionChange={state.selectPreviousTimeFrame}
        />
      </div>
    </EditDialog>
  );
});
