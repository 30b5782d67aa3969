import { type ReactNode, type Ref, useLayoutEffect, useRef } from "react";
import { Button, type PressHandler } from "../../../shared/ui/Button.tsx";
import { ToggleSwitch } from "../../../shared/ui/fields/ToggleSwitch.tsx";
import { focusElement, isFocusLost, TAB_STOP_SELECTOR } from "../../../shared/ui/focus.ts";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { SettingRow, SettingRows } from "../../../shared/ui/panel/SettingRow.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { SetupField, SetupMenu, SetupRangeFields } from "./SetupMenu.ts";

export function SetupMenuView({ menu }: { menu: SetupMenu }) {
  const { comparison, lastRange, isMostRecentComplete, resolution, thisRange, weekEnding } = menu;
  const texts = useTexts();
  const { place, leave } = useFocusTransfer(lastRange !== undefined);
  return (
    <SettingRows>
      <FieldRow field={resolution} />
      {weekEnding && <FieldRow field={weekEnding} />}
      {thisRange && (
        <RangeFields range={thisRange} className="this-range-container">
          <ToggleSwitch
            className="most-recent-complete-checkbox"
            label={texts.MOST_RECENT_COMPLETE}
            checked={isMostRecentComplete}
            onChange={menu.setMostRecentComplete}
          />
        </RangeFields>
      )}
      {lastRange && (
        <RangeFields ref={place} range={lastRange} className="last-range-container">
          <IconButton
            className="delete-date-range-icon"
            data-item-id="delete"
            src="trashcang.svg"
            label={`${texts.IDS_BTN_REMOVE_R}: ${texts.LAST}`}
            onPress={leave(menu.deleteLastRange)}
          />
        </RangeFields>
      )}
      {comparison && <FieldRow field={comparison} />}
      {!lastRange && (
        <Button
          ref={place}
          kind="text"
          className="add-date-range-button"
          onPress={leave(menu.addLastRange)}
        >
          + {texts.ADD_DATE_RANGE}
        </Button>
      )}
    </SettingRows>
  );
}

/**
 * Either the second date range is visible, or the button that adds it. When a button in one of them replaces
 * it with the other, the focus moves there.
 */
function useFocusTransfer(isRangeVisible: boolean) {
  const shown = useRef<HTMLElement>(null);
  /**
   * Whether the button that the user has pressed had a visible focus outline. Undefined if none was pressed.
   */
  const hasFrame = useRef<boolean>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: run this when another element is there.
  useLayoutEffect(() => {
    const { current: part } = shown;
    const stop = part?.matches(TAB_STOP_SELECTOR)
      ? part
      : part?.querySelector<HTMLElement>(TAB_STOP_SELECTOR);
    if (stop && hasFrame.current !== undefined && isFocusLost()) {
      focusElement(stop, { hasOutline: hasFrame.current });
    }
    hasFrame.current = undefined;
  }, [isRangeVisible]);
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

function RangeFields({ ref, range, className, children }: RangeProps) {
  const { end, preset, start } = range;
  return (
    <section ref={ref} className={`date-range ${className}`}>
      <FieldRow field={preset} />
      <FieldRow field={start} />
      <FieldRow field={end} />
      {children}
    </section>
  );
}

function FieldRow({ field }: { field: SetupField }) {
  const { name, label, value, open } = field;
  return <SettingRow className={name} label={label} value={value} onPress={open} />;
}
