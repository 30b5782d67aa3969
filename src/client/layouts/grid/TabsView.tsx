import { observer } from "mobx-react-lite";
import { type CSSProperties, type ReactNode, useId, useRef, useState } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { IndicatorBar } from "../IndicatorBar.tsx";
import type { LayoutHost } from "../LayoutHost.ts";
import { useWidthObserver } from "../useWidthObserver.ts";
import { tabBackgroundStyleOf } from "./backgroundStyles.ts";
import type { GridLayout } from "./GridLayout.ts";
import { TabBar } from "./TabBar.tsx";
import type { Tab } from "./tabs.ts";
import { WidgetCells } from "./WidgetCells.tsx";
import "../carousel.css";
import "./tabs.css";

type Props = {
  tabWidget: Widget;
  layout: GridLayout;
  host: LayoutHost;
  drawCell: (widget: Widget, number: number) => ReactNode;
};

/**
 * Shows a tab widget as a carousel, or with a bar of the tabs' titles. All tabs stay in the page, so that
 * their widgets are drawn only once.
 */
export const TabsView = observer(function TabsView({ tabWidget, layout, host, drawCell }: Props) {
  const id = useId();
  const track = useRef<HTMLDivElement>(null);
  const tabs = layout.tabsByWidget.get(tabWidget) ?? [];
  const active = layout.activeTabIndexOf(tabWidget);
  const isCarousel = layout.isCarousel(tabWidget);
  const isPageFilled = layout.pageFillingWidgets.length > 0;
  // While the user selects something in a widget, its tab must stay open.
  const isDisabled = isPageFilled || host.interaction.selection?.widget !== undefined;
  const selectTab = (position: number) => layout.selectTab(tabWidget, position);
  return (
    <section
      className={classNames(
        "tabcontainer",
        layout.tabClassNameOf(tabWidget),
        layout.hasBorder(tabWidget) && "tabcontainer-with-border",
      )}
      data-item-id={isCarousel ? "tabWidgetCarouselContainer" : "tabWidgetTabPanel"}
      aria-label={tabWidget.title}
    >
      {!isCarousel && (
        <TabBar
          id={id}
          label={tabWidget.title}
          tabs={tabs}
          active={active}
          isDisabled={isDisabled}
          onSelect={selectTab}
        />
      )}
      <div
        ref={track}
        className={classNames("carousel-track", (isPageFilled || !isCarousel) && "carousel-still")}
      >
        {tabs.map((tab, position) => (
          <section
            // biome-ignore lint/suspicious/noArrayIndexKey: tabs are identified by their position.
            key={position}
            id={`${id}-panel-${position}`}
            className={classNames(
              "tab-panel carousel-item",
              position === active && "carousel-item-active",
            )}
            data-item-id={`innerTabContainer${position}`}
            role={isCarousel ? undefined : "tabpanel"}
            aria-label={tab.title}
            inert={position !== active}
            style={
              {
                ...tabBackgroundStyleOf(tab.properties, host.baseUrl),
                "--offset": position - active,
              } as CSSProperties
            }
          >
            <TabContent tab={tab} layout={layout} drawCell={drawCell} />
          </section>
        ))}
      </div>
      {isCarousel && tabs.length > 1 && (
        <footer className="tab-indicator" inert={isDisabled}>
          <IndicatorBar
            titles={tabs.map(({ title }) => title)}
            position={active}
            label={tabWidget.title}
            track={track}
            onSelect={selectTab}
          />
        </footer>
      )}
    </section>
  );
});

type ContentProps = Pick<Props, "layout" | "drawCell"> & { tab: Tab };

const TabContent = observer(function TabContent({ tab, layout, drawCell }: ContentProps) {
  const [width, setWidth] = useState(0);
  return (
    <div ref={useWidthObserver(setWidth)} className="tab-content">
      {tab.isSingle ? (
        tab.widgets.map((widget) => (
          <div key={widget.recordId} className="tab-single">
            {drawCell(widget, 0)}
          </div>
        ))
      ) : (
        <WidgetCells layout={layout} widgets={tab.widgets} width={width} drawCell={drawCell} />
      )}
    </div>
  );
});
