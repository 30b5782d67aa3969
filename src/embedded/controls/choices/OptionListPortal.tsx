import { type ComponentProps, useLayoutEffect, useRef } from "react";
import { components, type GroupBase } from "react-select";

type Props<Given, IsMulti extends boolean> = ComponentProps<
  typeof components.MenuPortal<Given, IsMulti, GroupBase<Given>>
>;

/**
 * Draws an open list above the whole page. A window that the page has moved with a `transform` would
 * otherwise move the list, too, and cut it off at its edges.
 */
export function OptionListPortal<Given, IsMulti extends boolean>(props: Props<Given, IsMulti>) {
  const { innerProps, controlElement, children } = props;
  // `react-select` positions the list in pixels of the screen, but a style of the page may zoom the list.
  const zoom = controlElement?.currentCSSZoom ?? 1;
  const style = { zoom: 1 / zoom };
  return (
    <components.MenuPortal {...props} innerProps={{ ...innerProps, popover: "manual", style }}>
      <PopoverOpener />
      <div style={{ zoom }}>{children}</div>
    </components.MenuPortal>
  );
}

/** Opens the popover. It must come before the list, which measures itself as soon as it is mounted. */
function PopoverOpener() {
  const mark = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    mark.current?.parentElement?.showPopover();
  }, []);
  return <span ref={mark} hidden />;
}
