import { observer } from "mobx-react-lite";
import { useRef, useState } from "react";
import { Checkbox } from "../controls/choices/Checkbox.tsx";
import { CheckList, type CheckListHandle } from "../controls/choices/CheckList.tsx";
import { type Option, Select } from "../controls/choices/Select.tsx";
import type { WidgetId } from "../host/HostApi.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import type { EmbeddedTexts } from "../text/embeddedTexts.ts";
import { EditDialog } from "../window/EditDialog.tsx";
import {
  LINKING_MODE,
  type LinkingMode,
  WidgetLinking,
  type WidgetLinkingData,
} from "./WidgetLinking.ts";
import "./widget-linking.css";

type Props = {
  hostContainer: HostWindow;
  dashboardSid: string;
  widgetId: WidgetId;
  widgetLinkingData: WidgetLinkingData;
};

export const WidgetLinkingView = observer(function WidgetLinkingView(props: Props) {
  const { hostContainer, dashboardSid, widgetId, widgetLinkingData } = props;
  const texts = useEmbeddedTexts();
  const [linking] = useState(() => new WidgetLinking(widgetLinkingData, widgetId));
  const modes = listModes(texts, linking.canBeSource);
  return (
    <EditDialog
      exchange={linking.exchange}
      className="widget-linking-dialog"
      classPrefix="widget-linking"
      title={texts.WIDGET_LINKING}
      saveClassName="ok-btn"
      cancelClassName="cancel-btn"
      draft={[linking.mode, linking.checked]}
      onSave={() => linking.save(dashboardSid)}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <h3>{texts.WIDGET_LINKING_MODE}</h3>
      <Select
        label={texts.WIDGET_LINKING_MODE}
        options={modes}
        value={modes.find(({ value }) => value === linking.mode)}
        onSelectionChange={({ value }) => linking.changeMode(value)}
      />
      <p className="widget-linking-description">{describeMode(texts, linking.mode)}</p>
      {linking.mode === LINKING_MODE.none ? (
        <h3>{texts.WIDGET_LINKING_SELECT_MODE_FULL}</h3>
      ) : (
        <LinkedWidgets key={linking.mode} linking={linking} />
      )}
    </EditDialog>
  );
});

const LinkedWidgets = observer(function LinkedWidgets({ linking }: { linking: WidgetLinking }) {
  const texts = useEmbeddedTexts();
  const list = useRef<CheckListHandle>(null);
  const title =
    linking.mode === LINKING_MODE.source
      ? texts.WIDGET_LINKING_TARGETS
      : texts.WIDGET_LINKING_SOURCES;
  // Keep the first entries. If their ids changed, the list would lose the user's selection.
  const [entries] = useState(linking.linkableWidgets);
  return (
    <>
      <h3>{title}</h3>
      <Checkbox
        label={texts.IDS_SELECTALL}
        checked={linking.areAllChecked}
        disabled={entries.length === 0}
        onChange={() =>
          linking.areAllChecked ? list.current?.deselectAll() : list.current?.selectAll()
        }
      />
      <CheckList
        ref={list}
        className="widget-linking-checklist"
        label={title}
        items={entries}
        onChange={linking.setCheckedWidgets}
      />
    </>
  );
});

function listModes(texts: EmbeddedTexts, canBeSource: boolean): readonly Option<LinkingMode>[] {
  const source = { value: LINKING_MODE.source, label: texts.WIDGET_LINKING_SOURCE_WIDGET };
  return [
    { value: LINKING_MODE.none, label: texts.WIDGET_LINKING_NO_MODE, isDisabled: true },
    ...(canBeSource ? [source] : []),
    { value: LINKING_MODE.filtered, label: texts.WIDGET_LINKING_FILTERED_WIDGET },
  ];
}

function describeMode(texts: EmbeddedTexts, mode: LinkingMode): string {
  return {
    [LINKING_MODE.none]: texts.WIDGET_LINKING_SELECT_MODE,
    [LINKING_MODE.source]: texts.WIDGET_LINKING_SOURCE_DESCRIPTION,
    [LINKING_MODE.filtered]: texts.WIDGET_LINKING_FILTERED_DESCRIPTION,
  }[mode];
}
