import { type ReactElement, type ReactNode, useRef } from "react";
import { components, type GroupBase, type MenuListProps } from "react-select";
import { useRowsInView } from "../lists/useRowsInView.ts";

/** The height of an option with one line. */
const ROW_PX = 24;

type Row = ReactElement<{ isFocused?: boolean; Heading?: unknown; children?: ReactNode }>;

/** The open list of a `Select`. It only draws the options in view, because there may be thousands. */
export function OptionList<Given, IsMulti extends boolean>(
  props: MenuListProps<Given, IsMulti, GroupBase<Given>>,
) {
  const { children, innerRef, maxHeight } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const options = listRows(children);
  const { rows, gapBelowPx, measured } = useRowsInView({
    count: options.length,
    estimatedRowPx: ROW_PX,
    focusedIndex: options.findIndex((option) => option.props.isFocused),
    getScroller: () => scroller.current,
    estimatedListPx: maxHeight,
  });
  return (
    <components.MenuList
      {...props}
      innerRef={(element) => {
        scroller.current = element;
        if (typeof innerRef === "function") innerRef(element);
      }}
    >
      {rows.map(({ index, gapPx }) => (
        <div
          key={options[index]?.key}
          ref={measured}
          data-index={index}
          style={{ marginBlockStart: gapPx }}
        >
          {options[index]}
        </div>
      ))}
      <div style={{ blockSize: gapBelowPx }} />
    </components.MenuList>
  );
}

/** Returns all rows as a flat list. The header of a group is a row of its own. */
function listRows(children: ReactNode): readonly Row[] {
  return [children].flat().flatMap((child) => {
    const row = child as Row;
    if (!row.props.Heading) return row;
    const heading = (
      <row.type {...row.props} key={row.key}>
        {null}
      </row.type>
    );
    return [heading, ...listRows(row.props.children)];
  });
}
