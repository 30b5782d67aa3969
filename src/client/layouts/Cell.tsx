import { observer } from "mobx-react-lite";
import { type CSSProperties, type ReactNode, type RefObject, useLayoutEffect, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { focusTitle } from "../../shared/ui/focus.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Layout } from "./Layout.ts";
import type { LayoutHost } from "./LayoutHost.ts";
import { WidgetHeader } from "./WidgetHeader.tsx";
import { WidgetTray } from "./WidgetTray.tsx";
import "./cell.css";

type Props = {
  layout: Layout;
  host: LayoutHost;
  /** It has the page to itself. */
  isFilling: boolean;
  /** The widget in front. Without one the cell only keeps its space. */
  widget: Widget | undefined;
  /** Counts the cells: fixed ones from 1, others from 0. */
  number: number;
  hasHeader: boolean;
  itemId: string;
  className?: string | undefined;
  style?: CSSProperties;
  /** The content of the cell. */
  children: ReactNode;
  /** Stands in the bar below the content. */
  bar?: ReactNode;
};

/**
 * The box around a place of the layout. It stays where it is in the page even when it fills all of
 * it, so that charts, scroll positions and inline pages stay as they are.
 */
export const Cell = observer(function Cell(props: Props) {
  const { layout, host, isFilling, widget, number, hasHeader, itemId } = props;
  const { className, style, children, bar } = props;
  const isCovered = !isFilling && layout.filling.length > 0;
  const chosenIn = host.interaction.choice?.widget;
  const isAside = chosenIn !== undefined && chosenIn !== widget;
  const hasTray = isFilling && layout.widgets.length > 1;
  const cell = useTitleInTurn(widget, isFilling);
  return (
    <section
      ref={cell}
      className={classNames(
        "widget-placeholder paper",
        className,
        isFilling && "cell-filling",
        isCovered && "cell-covered",
        isAside && "cell-aside",
      )}
      data-item-id={itemId}
      data-widget-type={widget?.kind}
      style={style}
      inert={isCovered || isAside}
    >
      {widget && (
        <div className="cell-parts">
          {/* Whatever fills the page needs a way back. */}
          {(hasHeader || (isFilling && layout.canMaximize)) && (
            <WidgetHeader widget={widget} layout={layout} host={host} number={number} />
          )}
          <div className="cell-content">{children}</div>
          {(bar || hasTray) && (
            <footer className="cell-bar" inert={chosenIn !== undefined}>
              {bar}
              {hasTray && <WidgetTray layout={layout} label={host.texts.WIDGETS} />}
            </footer>
          )}
        </div>
      )}
    </section>
  );
});

/** Who has turned to another widget in the list of all goes on from its title. */
function useTitleInTurn(
  widget: Widget | undefined,
  isFilling: boolean,
): RefObject<HTMLElement | null> {
  const cell = useRef<HTMLElement>(null);
  const shown = isFilling ? widget : undefined;
  const last = useRef(shown);
  useLayoutEffect(() => {
    const hasTurned = shown !== undefined && last.current !== shown;
    last.current = shown;
    const { activeElement } = document;
    // The list has given the focus back to its button or, if that is covered now, to the page around.
    const isFromList =
      activeElement?.matches(".widget-launcher-tray") || activeElement?.contains(cell.current);
    const title = cell.current?.querySelector<HTMLElement>("h2.widget-title");
    if (hasTurned && isFromList && title) focusTitle(title);
  }, [shown]);
  return cell;
}
