import { observer } from "mobx-react-lite";
import { Floating } from "../ui/floating/Floating.tsx";
import { WidgetIcon } from "../widgets/WidgetIcon.tsx";
import type { Dashboard } from "./Dashboard.ts";
import "./widget-launcher.css";

type Props = { dashboard: Dashboard };

/** All widgets of the dashboard by name. The one that is tapped fills the page. */
export const WidgetLauncher = observer(function WidgetLauncher({ dashboard }: Props) {
  const { launch, layout, setLauncherOpen, texts } = dashboard;
  return (
    <Floating
      edge="bottom"
      label={texts.WIDGETS}
      className="widget-launcher"
      itemId="widgetLauncher"
      onClose={() => setLauncherOpen(false)}
    >
      <ul className="widget-launcher-list" data-item-id="widgetSelector">
        {layout.widgets.map((widget) => (
          <li key={widget.recordId}>
            <button
              type="button"
              className="widget-launcher-row"
              aria-current={layout.visibleWidgets.includes(widget)}
              onClick={() => launch(widget)}
            >
              <WidgetIcon type={widget.type} />
              <span>{widget.title}</span>
            </button>
          </li>
        ))}
      </ul>
    </Floating>
  );
});
