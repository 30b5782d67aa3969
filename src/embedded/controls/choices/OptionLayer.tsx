import { type ComponentProps, useLayoutEffect, useRef } from "react";
import { components, type GroupBase } from "react-select";

type Props<Given, IsMulti extends boolean> = ComponentProps<
  typeof components.MenuPortal<Given, IsMulti, GroupBase<Given>>
>;

/**
 * Around an open list. It lies over the whole page: a window that the page has moved by a transform
 * would move the list once more, and cut it off at its edges.
 */
export function OptionLayer<Given, IsMulti extends boolean>(props: Props<Given, IsMulti>) {
  const { innerProps, controlElement, children } = props;
  // The package places it in pixels of the screen. A style of the page may have zoomed all in it.
  const zoom = controlElement?.currentCSSZoom ?? 1;
  const style = { zoom: 1 / zoom };
  return (
    <components.MenuPortal {...props} innerProps={{ ...innerProps, popover: "manual", style }}>
      <Shown />
      <div style={{ zoom }}>{children}</div>
    </components.MenuPortal>
  );
}

/** Comes before the list, which measures itself as soon as it is there. */
function Shown() {
  const mark = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    mark.current?.parentElement?.showPopover();
  }, []);
  return <span ref={mark} hidden />;
}
