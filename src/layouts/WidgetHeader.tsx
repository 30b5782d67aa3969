import { observer } from "mobx-react-lite";
import { Icon, IconButton } from "../ui/Icon.tsx";
import { typeOf } from "../widgets/widgetTypes.ts";
import type { SlotProps } from "./SlotView.tsx";
import "./slot-header.css";

type Props = SlotProps & { number: number };

/** Names the widget in front, and lets it fill the page. */
export const SlotHeader = observer(function SlotHeader({ slot, layout, host, number }: Props) {
  const { texts, widgetAlert } = host;
  const isMaximized = layout.maximized === slot;
  const isNeeded = slot.active !== undefined && !typeOf(slot.active).hasNoHeader;
  // Whatever fills the page needs a way back.
  if (!isNeeded && !(isMaximized && layout.canMaximize)) return null;
  return (
    <header className="orvane-widget-buttons" data-item-id={`btnsContainer${number}`}>
      <h3 className="widget-title" data-item-id="widgetName">
        {slot.active?.title}
      </h3>
      {widgetAlert?.id === slot.active?.id && (
        <span className="widget-alert-icon" data-item-id="widgetAlertIcon">
          <Icon src="bellg.svg" />
        </span>
      )}
      {layout.canMaximize && (
        <IconButton
          data-item-id={isMaximized ? "restore" : "maximize"}
          src={isMaximized ? "ming.svg" : "maxg.svg"}
          label={isMaximized ? texts.IDS_BTN_RESTORE_R : texts.MAXIMIZE}
          onPress={isMaximized ? layout.restore : () => layout.maximize(slot)}
        />
      )}
    </header>
  );
});
