import { observer } from "mobx-react-lite";
import { type RefObject, useRef, useState } from "react";
import type { Texts } from "../../shared/text/texts.ts";
import { useRovingTabIndex } from "../../shared/ui/choices/useRovingTabIndex.ts";
import { useRestoreLostFocus } from "../../shared/ui/useRestoreLostFocus.ts";
import type { ChartContent } from "./ChartContent.ts";
import "./chart-figures.css";

type Props = {
  content: ChartContent;
  texts: Texts;
  /** The element of the chart. Panels about its figures open there. */
  drawing: RefObject<HTMLElement | null>;
};

/**
 * Makes a chart accessible with a keyboard or a screen reader: a button opens the list of its figures, and
 * pressing a figure does the same as a tap on its point. The list is only calculated while it is open.
 */
export const ChartFiguresView = observer(function ChartFiguresView(props: Props) {
  const [isOpen, setIsOpen] = useState(false);
  const list = useRef<HTMLDivElement>(null);
  const oneStop = useRovingTabIndex(list, ".chart-place");
  const { content, texts } = props;
  return (
    <div ref={list} className="chart-figures" {...oneStop}>
      <div className="chart-place">
        <button
          type="button"
          className="chart-figure unseen"
          aria-label={`${content.widget.title}: ${texts.WIDGET_TYPE_DATA}`}
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {texts.WIDGET_TYPE_DATA}
        </button>
      </div>
      {isOpen && <Figures {...props} list={list} />}
    </div>
  );
});

type FiguresProps = Props & { list: RefObject<HTMLElement | null> };

const Figures = observer(function Figures({ content, drawing, list }: FiguresProps) {
  // New data may have fewer figures, so the focused one may disappear.
  useRestoreLostFocus(list);
  return content.figuresByPosition.map((figures, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the focus keeps its position when data changes.
    <div key={place} className="chart-place">
      {figures.map(({ text, target }, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: see above.
          key={index}
          type="button"
          className="chart-figure unseen"
          aria-disabled={!content.canTapPoints}
          onClick={() => drawing.current && content.handleTap(target, drawing.current)}
        >
          {text}
        </button>
      ))}
    </div>
  ));
});
