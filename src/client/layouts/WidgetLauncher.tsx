import { observer } from "mobx-react-lite";
import { FloatingLayer } from "../../shared/ui/floating/FloatingLayer.tsx";
import { WidgetIcon } from "../widgets/WidgetIcon.tsx";
import type { Layout } from "./Layout.ts";
import "./widget-launcher.css";

type Props = { layout: Layout; label: string; onClose: () => void };

/** Lists all widgets of the layout. A tap on one enlarges it to fill the page. */
export const WidgetLauncher = observer(function WidgetLauncher({ layout, label, onClose }: Props) {
  const { maximizeWidget, visibleWidgets } = layout;
  // The list contains the widgets in tabs, but not the tab widgets themselves.
  const widgets = layout.widgets.filter(({ kind }) => kind !== "tabwidget");
  return (
    <FloatingLayer
      edge="bottom"
      label={label}
      className="widget-launcher"
      itemId="widgetLauncher"
      onClose={onClose}
    >
      <ul className="widget-launcher-list" data-item-id="widgetSelector">
        {widgets.map((widget) => (
          <li key={widget.recordId}>
            <button
              type="button"
              className="widget-launcher-row"
              aria-current={visibleWidgets.includes(widget)}
              onClick={() => {
                onClose();
                maximizeWidget(widget);
              }}
            >
              <WidgetIcon widget={widget} />
              <span>{widget.title}</span>
            </button>
          </li>
        ))}
      </ul>
    </FloatingLayer>
  );
});
