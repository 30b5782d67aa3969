import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import "./tab-group.css";

type Props = { widget: ViewerWidget; drawTab: (ids: readonly number[]) => ReactNode };

/** Shows a group of tabs. Each tab has its own grid of widgets, and only one tab is visible. */
export const TabGroup = observer(function TabGroup({ widget, drawTab }: Props) {
  const { activeTab } = widget;
  const nameOf = (index: number) => `tab-${widget.id}-${index}`;
  return (
    <div className="tab-widget" id={`tab-widget-${widget.id}`}>
      <div className="viewer-tabs" role="tablist">
        {widget.tabs.map(({ name }, index) => (
          <button
            key={nameOf(index)}
            type="button"
            role="tab"
            id={nameOf(index)}
            aria-selected={index === activeTab}
            onClick={() => widget.showTab(index)}
          >
            {name}
          </button>
        ))}
      </div>
      <div className="tabcontainer">
        {widget.tabs.map(({ ids }, index) => (
          <div
            key={nameOf(index)}
            role="tabpanel"
            aria-labelledby={nameOf(index)}
            hidden={index !== activeTab}
          >
            {drawTab(ids)}
          </div>
        ))}
      </div>
    </div>
  );
});
