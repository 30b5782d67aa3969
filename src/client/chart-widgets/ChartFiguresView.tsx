import { observer } from "mobx-react-lite";
import { type RefObject, useRef, useState } from "react";
import type { Texts } from "../../shared/text/texts.ts";
import { useOneStop } from "../../shared/ui/choices/useOneStop.ts";
import { useHeldFocus } from "../../shared/ui/useHeldFocus.ts";
import type { ChartContent } from "./ChartContent.ts";
import "./chart-figures.css";

type Props = {
  content: ChartContent;
  texts: Texts;
  /** Where the chart is drawn. */
  drawing: RefObject<HTMLElement | null>;
};

/**
 * The chart for those who hear it or use keys: a button that opens its figures, which can be gone
 * through one by one, and mean the same as a tap on their points. Until then nothing is worked out.
 */
export const ChartFiguresView = observer(function ChartFiguresView(props: Props) {
  const [isOpen, setIsOpen] = useState(false);
  const list = useRef<HTMLDivElement>(null);
  const oneStop = useOneStop(list, ".chart-place");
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
  // Other data may have fewer figures.
  useHeldFocus(list);
  return content.figures.map((figures, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: keys go on from the same place in other data.
    <div key={place} className="chart-place">
      {figures.map(({ text, target }, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: see above.
          key={index}
          type="button"
          className="chart-figure unseen"
          aria-disabled={!content.hasPointTaps}
          onClick={() => drawing.current && content.tap(target, drawing.current)}
        >
          {text}
        </button>
      ))}
    </div>
  ));
});
