import { type ReactNode, type Ref, useLayoutEffect, useRef } from "react";
import { Button, type PressHandler } from "../../../shared/ui/Button.tsx";
import { ToggleSwitch } from "../../../shared/ui/fields/ToggleSwitch.tsx";
import { giveFocus, isFocusLost, TAB_STOPS } from "../../../shared/ui/focus.ts";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { Fact, Facts } from "../../../shared/ui/panel/Facts.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { SetupField, SetupMenu, SetupRangeFields } from "./SetupMenu.ts";

export function SetupMenuView({ menu }: { menu: SetupMenu }) {
  const { comparison, lastRange, mostRecentComplete, resolution, thisRange, weekEnding } = menu;
  const texts = useTexts();
  const { place, leave } = useFocusTransfer(lastRange !== undefined);
  return (
    <Facts>
      <Field field={resolution} />
      {weekEnding && <Field field={weekEnding} />}
      {thisRange && (
        <Range range={thisRange} className="this-range-container">
          <ToggleSwitch
            className="most-recent-complete-checkbox"
            label={texts.MOST_RECENT_COMPLETE}
            checked={mostRecentComplete}
            onChange={menu.setMostRecentComplete}
          />
        </Range>
      )}
      {lastRange && (
        <Range ref={place} range={lastRange} className="last-range-container">
          <IconButton
            className="delete-date-range-icon"
            data-item-id="delete"
            src="trashcang.svg"
            label={`${texts.IDS_BTN_REMOVE_R}: ${texts.LAST}`}
            onPress={leave(menu.deleteRange)}
          />
        </Range>
      )}
      {comparison && <Field field={comparison} />}
      {!lastRange && (
        <Button
          ref={place}
          kind="text"
          className="add-date-range-button"
          onPress={leave(menu.addRange)}
        >
          + {texts.ADD_DATE_RANGE}
        </Button>
      )}
    </Facts>
  );
}

/**
 * The second range and the button that adds it replace each other. When the user has pressed a button in one
 * of them, the focus moves to the other one.
 */
function useFocusTransfer(isThere: boolean) {
  const shown = useRef<HTMLElement>(null);
  /** Whether the pressed button had a visible focus outline. Undefined if none was pressed. */
  const hasFrame = useRef<boolean>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: run this when another element is there.
  useLayoutEffect(() => {
    const { current: part } = shown;
    const stop = part?.matches(TAB_STOPS) ? part : part?.querySelector<HTMLElement>(TAB_STOPS);
    if (stop && hasFrame.current !== undefined && isFocusLost()) {
      giveFocus(stop, { hasFrame: hasFrame.current });
    }
    hasFrame.current = undefined;
  }, [isThere]);
  const place = (element: HTMLElement | null) => {
    shown.current = element;
  };
  const leave =
    (change: () => void): PressHandler =>
    ({ currentTarget }) => {
      hasFrame.current = currentTarget.matches(":focus-visible");
      change();
    };
  return { place, leave };
}

type RangeProps = {
  ref?: Ref<HTMLElement>;
  range: SetupRangeFields;
  className: string;
  children: ReactNode;
};

function Range({ ref, range, className, children }: RangeProps) {
  const { end, preset, start } = range;
  return (
    <section ref={ref} className={`date-range ${className}`}>
      <Field field={preset} />
      <Field field={start} />
      <Field field={end} />
      {children}
    </section>
  );
}

function Field({ field }: { field: SetupField }) {
  const { name, label, value, open } = field;
  return <Fact className={name} label={label} value={value} onPress={open} />;
}
