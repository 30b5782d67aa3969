import { observer } from "mobx-react-lite";
import { useLayoutEffect, useState } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { useWasNearScreen } from "../../../shared/ui/useIsNearScreen.ts";
import { WidgetFrame } from "../../widgets/frame/WidgetFrame.tsx";
import type { Widget } from "../../widgets/Widget.ts";
import { widgetTypeOf } from "../../widgets/widgetTypes.ts";
import type { WidgetViews } from "../../widgets/widgetViews.ts";
import { Cell } from "../Cell.tsx";
import type { LayoutHost } from "../LayoutHost.ts";
import { ScrollAnchor } from "../ScrollAnchor.ts";
import { useWidthObserver } from "../useWidthObserver.ts";
import { backgroundColorStyleOf, backgroundImageCssOf } from "./backgroundStyles.ts";
import { maxGridWidthOf } from "./breakpoints.ts";
import type { GridLayout } from "./GridLayout.ts";
import { TabsView } from "./TabsView.tsx";
import { isTabWidget } from "./tabs.ts";
import { usePageScroll } from "./usePageScroll.ts";
import { WidgetCells } from "./WidgetCells.tsx";
import "./grid-layout.css";

type Props = { layout: GridLayout; host: LayoutHost; views: WidgetViews };

/** Shows a free grid. Widgets are only drawn when they are near the screen, because there may be hundreds. */
export const GridLayoutView = observer(function GridLayoutView({ layout, host, views }: Props) {
  const drawCell = (widget: Widget, number: number) => (
    <FreeCell widget={widget} number={number} layout={layout} host={host} views={views} />
  );
  const drawOuterCell = (widget: Widget, number: number) =>
    isTabWidget(widget) ? (
      <TabsView tabWidget={widget} layout={layout} host={host} drawCell={drawCell} />
    ) : (
      drawCell(widget, number)
    );
  const [scrollAnchor] = useState(() => new ScrollAnchor(".embedded-grid-item:not(.tab-panel *)"));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new width has moved all widgets.
  useLayoutEffect(scrollAnchor.restorePosition, [layout.width]);
  const { dashboardBackgroundColor: color, dashboardBackgroundImage } = host.preferences;
  return (
    <div
      ref={useWidthObserver(layout.updateWidth)}
      onScroll={scrollAnchor.onScroll}
      className={classNames(
        "dl-layout-container",
        layout.pageFillingWidgets.length > 0 && "dl-layout-covered",
        layout.panMode.isOn && "scroll-mode-engaged",
        layout.panMode.blocksInnerScrolling && "scroll-mode-holding",
      )}
      style={{
        ...(typeof color === "string" && color !== "" && backgroundColorStyleOf(color)),
        backgroundImage: backgroundImageCssOf(dashboardBackgroundImage, host.baseUrl),
      }}
    >
      <div ref={usePageScroll(layout.updatePageScroll)}>
        <WidgetCells
          layout={layout}
          widgets={layout.widgetsOutsideTabs}
          width={Math.min(layout.width, maxGridWidthOf(layout.currentBreakpoint))}
          isRoot
          drawCell={drawOuterCell}
        />
      </div>
    </div>
  );
});

const FreeCell = observer(function FreeCell(props: Props & { widget: Widget; number: number }) {
  const { widget, number, layout, host, views } = props;
  const isFilling = layout.pageFillingWidgets.includes(widget);
  const [cellRef, isNear] = useWasNearScreen(isFilling);
  if (!isNear) return <div ref={cellRef} className="widget-placeholder paper" />;
  return (
    <Cell
      layout={layout}
      host={host}
      isFilling={isFilling}
      widget={widget}
      number={number}
      hasHeader={!widgetTypeOf(widget).showsNoFigures}
      itemId="renderedWidgetPanel"
      className={classNames(layout.hasBorder(widget) && "widget-with-border")}
    >
      <WidgetFrame
        widget={widget}
        host={host}
        views={views}
        isVisible={layout.visibleWidgets.includes(widget)}
      />
    </Cell>
  );
});
