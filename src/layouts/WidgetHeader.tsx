import { observer } from "mobx-react-lite";
import { Icon, IconButton } from "../ui/Icon.tsx";
import type { FrameHost } from "../widgets/FrameHost.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Layout } from "./Layout.ts";
import "./widget-header.css";

type Props = { widget: Widget; layout: Layout; host: FrameHost; number: number };

/** Names a widget, and lets it fill the page. */
export const WidgetHeader = observer(function WidgetHeader(props: Props) {
  const { widget, layout, host, number } = props;
  const { texts, widgetAlert } = host;
  const isMaximized = layout.filling.includes(widget);
  return (
    <header className="orvane-widget-buttons" data-item-id={`btnsContainer${number}`}>
      <h3 className="widget-title" data-item-id="widgetName">
        {widget.title}
      </h3>
      {widgetAlert?.id === widget.id && (
        <span className="widget-alert-icon" data-item-id="widgetAlertIcon">
          <Icon src="bellg.svg" />
        </span>
      )}
      {layout.canMaximize && (
        <IconButton
          data-item-id={isMaximized ? "restore" : "maximize"}
          src={isMaximized ? "ming.svg" : "maxg.svg"}
          label={isMaximized ? texts.IDS_BTN_RESTORE_R : texts.MAXIMIZE}
          onPress={isMaximized ? layout.restore : () => layout.fillPage(widget)}
        />
      )}
    </header>
  );
});
