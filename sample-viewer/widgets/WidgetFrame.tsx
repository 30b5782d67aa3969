import { observer } from "mobx-react-lite";
import { type ReactNode, useRef } from "react";
import { useRestoreLostFocus } from "../../src/shared/ui/useRestoreLostFocus.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";
import { LoadingMask } from "./LoadingMask.tsx";
import { useRecord } from "./useRecord.ts";
import { WidgetDetails } from "./WidgetDetails.tsx";
import "./widget-frame.css";

const ARRANGING_KEYS = "Arrow keys move the widget. With Shift, they resize it.";

type Props = {
  widget: ViewerWidget;
  dashboard: Dashboard;
  viewer: Viewer;
  children: ReactNode;
};

/**
 * Shows a widget with its title, and covers it while it is loading. The user selects the widget by clicking
 * the title.
 */
export const WidgetFrame = observer(function WidgetFrame(props: Props) {
  const { widget, dashboard, viewer, children } = props;
  const { title } = useRecord(widget.record);
  const isSelected = viewer.selectedWidget === widget;
  const head = useRef<HTMLElement>(null);
  useRestoreLostFocus(head);
  return (
    <section
      className="viewer-widget"
      data-chosen={isSelected || undefined}
      data-button={widget.type === "button" && !viewer.isEditing ? true : undefined}
      aria-busy={widget.loading.isLoading}
    >
      <header ref={head} className="viewer-widget-head">
        <h2>
          <button
            type="button"
            className="viewer-widget-title"
            aria-pressed={isSelected}
            title={viewer.isEditing ? ARRANGING_KEYS : undefined}
            onClick={() => viewer.selectWidget(widget.id)}
          >
            {String(title)}
          </button>
        </h2>
        <WidgetDetails widget={widget} dashboard={dashboard} />
      </header>
      <div className="viewer-widget-body">{children}</div>
      {widget.loading.isLoading && <LoadingMask />}
    </section>
  );
});
