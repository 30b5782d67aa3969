import { observer } from "mobx-react-lite";
import {
  type KeyboardEvent,
  type ReactNode,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { classNames } from "../../ui/classNames.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { CellGrid } from "./CellGrid.tsx";
import type { GridLayout } from "./GridLayout.ts";
import type { Tab } from "./tabs.ts";
import { useWidth } from "./useWidth.ts";
import "./tabs.css";

type Props = {
  tabWidget: Widget;
  layout: GridLayout;
  /** The tab on show has to stay. */
  isFixed: boolean;
  drawCell: (widget: Widget, number: number) => ReactNode;
};

/** Widgets in tabs. All tabs stay in the page, so that nothing in them is drawn twice. */
export const TabsView = observer(function TabsView({
  tabWidget,
  layout,
  isFixed,
  drawCell,
}: Props) {
  const id = useId();
  const tabs = layout.tabs.get(tabWidget) ?? [];
  const active = layout.activeTabOf(tabWidget);
  return (
    <section
      className={classNames(
        "tabcontainer",
        layout.hasBorder(tabWidget) && "tabcontainer-with-border",
      )}
      data-item-id="tabWidgetTabPanel"
    >
      <TabBar
        id={id}
        label={tabWidget.title}
        tabs={tabs}
        active={active}
        isFixed={isFixed || layout.filling.length > 0}
        onSelect={(position) => layout.selectTab(tabWidget, position)}
      />
      {tabs.map((tab, position) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: a tab is its place.
          key={position}
          id={`${id}-panel-${position}`}
          className={classNames("tab-panel", position === active && "tab-panel-active")}
          data-item-id={`innerTabContainer${position}`}
          role="tabpanel"
          aria-labelledby={`${id}-tab-${position}`}
          inert={position !== active}
        >
          <TabContent tab={tab} layout={layout} drawCell={drawCell} />
        </div>
      ))}
    </section>
  );
});

type ContentProps = Omit<Props, "tabWidget" | "isFixed"> & { tab: Tab };

const TabContent = observer(function TabContent({ tab, layout, drawCell }: ContentProps) {
  const [width, setWidth] = useState(0);
  return (
    <div ref={useWidth(setWidth)} className="tab-content">
      {tab.isSingle ? (
        tab.widgets.map((widget) => (
          <div key={widget.recordId} className="tab-single">
            {drawCell(widget, 1)}
          </div>
        ))
      ) : (
        <CellGrid layout={layout} widgets={tab.widgets} width={width} drawCell={drawCell} />
      )}
    </div>
  );
});

type BarProps = {
  /** Begins the ids by which tabs and their contents name each other. */
  id: string;
  label: string;
  tabs: readonly Tab[];
  active: number;
  isFixed: boolean;
  onSelect: (position: number) => void;
};

const TabBar = observer(function TabBar(props: BarProps) {
  const { id, label, tabs, active, isFixed, onSelect } = props;
  const bar = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is to be seen whole.
  useLayoutEffect(() => {
    const tab = bar.current?.querySelector<HTMLElement>('[aria-selected="true"]');
    if (!bar.current || !tab) return;
    bar.current.scrollLeft = tab.offsetLeft - (bar.current.clientWidth - tab.offsetWidth) / 2;
  }, [active]);
  const press = ({ key, currentTarget }: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[key];
    if (step === undefined || !tabs[active + step]) return;
    onSelect(active + step);
    currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')[active + step]?.focus();
  };
  return (
    <div
      ref={bar}
      className="tab-bar"
      role="tablist"
      aria-label={label}
      inert={isFixed}
      onKeyDown={press}
    >
      {tabs.map(({ title }, position) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: a tab is its place.
          key={position}
          type="button"
          id={`${id}-tab-${position}`}
          className="tab"
          role="tab"
          aria-selected={position === active}
          aria-controls={`${id}-panel-${position}`}
          tabIndex={position === active ? 0 : -1}
          onClick={() => onSelect(position)}
        >
          {title}
        </button>
      ))}
    </div>
  );
});
