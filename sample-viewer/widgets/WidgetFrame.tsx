import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";
import { useRecord } from "./useRecord.ts";
import "./widget-frame.css";

type Props = { widget: ViewerWidget; viewer: Viewer; children: ReactNode };

/** A widget with its title, by which it is chosen, and the mask over it while it waits. */
export const WidgetFrame = observer(function WidgetFrame({ widget, viewer, children }: Props) {
  const { title } = useRecord(widget.record);
  const isChosen = viewer.chosen === widget;
  return (
    <section
      className="viewer-widget"
      data-chosen={isChosen || undefined}
      aria-busy={widget.isBusy}
    >
      <header className="viewer-widget-head">
        <h2>
          <button type="button" aria-pressed={isChosen} onClick={() => viewer.choose(widget.id)}>
            {String(title)}
          </button>
        </h2>
      </header>
      <div className="viewer-widget-body">{children}</div>
      {widget.isBusy && <LoadingMask />}
    </section>
  );
});

function LoadingMask() {
  return (
    <div className="viewer-loading" role="status">
      <span className="viewer-dots" aria-hidden="true">
        <i />
        <i />
        <i />
      </span>
      Loading...
    </div>
  );
}
