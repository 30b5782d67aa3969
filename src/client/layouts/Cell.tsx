import { observer } from "mobx-react-lite";
import { type CSSProperties, type ReactNode, type RefObject, useLayoutEffect, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { focusTitle } from "../../shared/ui/focus.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Layout } from "./Layout.ts";
import type { LayoutHost } from "./LayoutHost.ts";
import { WidgetHeader } from "./WidgetHeader.tsx";
import { WidgetLauncherButton } from "./WidgetLauncherButton.tsx";
import "./cell.css";

type Props = {
  layout: Layout;
  host: LayoutHost;
  /** Whether the cell fills the whole page. */
  isFilling: boolean;
  /** The visible widget. Without one, the cell is an empty space. */
  widget: Widget | undefined;
  /** The number of the cell. It starts at 1 in fixed layouts, and at 0 in free grids. */
  number: number;
  hasHeader: boolean;
  itemId: string;
  className?: string | undefined;
  style?: CSSProperties;
  children: ReactNode;
  /** Shown in the bar below the content. */
  bar?: ReactNode;
};

/**
 * The box around a widget in the layout. Its element is never moved in the DOM, not even to fill the page.
 * Otherwise, charts would be drawn again, and scroll positions and embedded pages would be lost.
 */
export const Cell = observer(function Cell(props: Props) {
  const { layout, host, isFilling, widget, number, hasHeader, itemId } = props;
  const { className, style, children, bar } = props;
  const isCovered = !isFilling && layout.pageFillingWidgets.length > 0;
  const selectionWidget = host.interaction.selection?.widget;
  const isDisabled = selectionWidget !== undefined && selectionWidget !== widget;
  const hasTray = isFilling && layout.widgets.length > 1;
  const cell = useTitleFocus(widget, isFilling);
  return (
    <section
      ref={cell}
      className={classNames(
        "widget-placeholder paper",
        className,
        isFilling && "cell-filling",
        isCovered && "cell-covered",
        isDisabled && "cell-aside",
      )}
      data-item-id={itemId}
      data-widget-type={widget?.kind}
      style={style}
      inert={isCovered || isDisabled}
    >
      {widget && (
        <div className="cell-parts">
          {/* A widget that fills the page needs a header with the restore button. */}
          {(hasHeader || (isFilling && layout.canMaximize)) && (
            <WidgetHeader widget={widget} layout={layout} host={host} number={number} />
          )}
          <div className="cell-content">{children}</div>
          {(bar || hasTray) && (
            <footer className="cell-bar" inert={selectionWidget !== undefined}>
              {bar}
              {hasTray && <WidgetLauncherButton layout={layout} label={host.texts.WIDGETS} />}
            </footer>
          )}
        </div>
      )}
    </section>
  );
});

/**
 * When the user selects another widget in the list of all widgets, moves the focus to the title of this
 * widget.
 */
function useTitleFocus(
  widget: Widget | undefined,
  isFilling: boolean,
): RefObject<HTMLElement | null> {
  const cell = useRef<HTMLElement>(null);
  const fillingWidget = isFilling ? widget : undefined;
  const previousWidget = useRef(fillingWidget);
  useLayoutEffect(() => {
    const hasChanged = fillingWidget !== undefined && previousWidget.current !== fillingWidget;
    previousWidget.current = fillingWidget;
    const { activeElement } = document;
    // Whether the user has selected the widget in the list of all widgets. When that list closes, the focus
    // returns to the button that opened it or, if this button is now hidden, to the surrounding page.
    const isFromList =
      activeElement?.matches(".widget-launcher-tray") || activeElement?.contains(cell.current);
    const title = cell.current?.querySelector<HTMLElement>("h2.widget-title");
    if (hasChanged && isFromList && title) focusTitle(title);
  }, [fillingWidget]);
  return cell;
}
