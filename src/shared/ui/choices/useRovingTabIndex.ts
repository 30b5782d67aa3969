import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from "react";

const CONTROL_SELECTOR = "input:enabled, button:enabled";
const ROW_STEPS: Readonly<Record<string, number>> = {
  ArrowDown: 1,
  ArrowUp: -1,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
};

/**
 * Makes a list a single stop for the Tab key. Within the list, the up and down arrows, Home and End move
 * between rows. The left and right arrows move between the controls of a row. Returns the listeners for the
 * element of the list.
 */
export function useRovingTabIndex(list: RefObject<HTMLElement | null>, rowSelector: string) {
  const listControls = (row: Element) => [...row.querySelectorAll<HTMLElement>(CONTROL_SELECTOR)];

  const lastControl = useRef<HTMLElement>(undefined);
  /** The last key, if it moves the focus to a row that is not drawn yet. */
  const pendingKey = useRef<KeyboardEvent>(undefined);

  const setTabStop = (stop: HTMLElement | undefined) => {
    lastControl.current = stop;
    for (const target of list.current?.querySelectorAll<HTMLElement>(CONTROL_SELECTOR) ?? []) {
      const tabIndex = target === stop ? 0 : -1;
      if (target.tabIndex !== tabIndex) target.tabIndex = tabIndex;
    }
  };

  // Makes sure that the Tab key stops at exactly one control after rows were added or removed.
  const ensureTabStop = () => {
    const targets = [...(list.current?.querySelectorAll<HTMLElement>(CONTROL_SELECTOR) ?? [])];
    const isChecked = (target: HTMLElement) => target instanceof HTMLInputElement && target.checked;
    const stops = targets.filter((target) => target.tabIndex === 0);
    if (stops.length === 1) return;
    const isLast = (target: HTMLElement) => target === lastControl.current;
    setTabStop(targets.find(isLast) ?? targets.find(isChecked) ?? targets[0]);
  };

  useLayoutEffect(() => {
    ensureTabStop();
    if (!list.current) return;
    // Observe the list, because some rows are drawn much later, without rendering the list again.
    const observer = new MutationObserver(() => {
      ensureTabStop();
      if (pendingKey.current) moveFocus(pendingKey.current);
    });
    observer.observe(list.current, { childList: true, subtree: true });
    return () => observer.disconnect();
  });

  const moveFocus = (event: KeyboardEvent): void => {
    pendingKey.current = undefined;
    const next = findNextControl(event);
    if (next?.ariaHidden !== "true") {
      next?.focus();
      return;
    }
    pendingKey.current = event;
    next.scrollIntoView({ block: event.key === "End" ? "end" : "nearest" });
  };

  /** Returns the control that gets the focus next, or the placeholder of rows that are not drawn yet. */
  const findNextControl = (event: KeyboardEvent): HTMLElement | undefined => {
    const rows = [...(list.current?.querySelectorAll<HTMLElement>(rowSelector) ?? [])];
    const focused = event.target as HTMLElement;
    const rowIndex = rows.findIndex((row) => row.contains(focused));
    const row = rows[rowIndex];
    if (!row) return undefined;
    const column = listControls(row).indexOf(focused);
    if (event.key === "ArrowLeft") return listControls(row)[column - 1];
    if (event.key === "ArrowRight") return listControls(row)[column + 1];
    const step = ROW_STEPS[event.key];
    if (step === undefined) return undefined;
    const next = rows[Math.max(0, Math.min(rowIndex + step, rows.length - 1))];
    if (next?.ariaHidden === "true") return next;
    return next && (listControls(next)[column] ?? listControls(next)[0]);
  };

  return {
    onFocus: (event: { target: EventTarget }) => {
      pendingKey.current = undefined;
      setTabStop(event.target as HTMLElement);
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (!(event.key in ROW_STEPS) && !event.key.startsWith("Arrow")) return;
      // With Alt or Cmd, arrow keys are for the browser, for example to go back.
      if (event.altKey || event.metaKey) return;
      // Otherwise, an arrow key would also select the next radio button.
      event.preventDefault();
      moveFocus(event);
    },
  };
}
