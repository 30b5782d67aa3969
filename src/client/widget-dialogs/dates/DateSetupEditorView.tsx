import { type ReactNode, type Ref, useLayoutEffect, useRef } from "react";
import { Button, type PressHandler } from "../../../shared/ui/Button.tsx";
import { ToggleSwitch } from "../../../shared/ui/fields/ToggleSwitch.tsx";
import { focusElement, isFocusLost, TAB_STOP_SELECTOR } from "../../../shared/ui/focus.ts";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { SettingRow, SettingRows } from "../../../shared/ui/panel/SettingRow.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { DateRangeFields, DateSetupEditor, DateSetupField } from "./DateSetupEditor.ts";

export function DateSetupEditorView({ editor }: { editor: DateSetupEditor }) {
  const {
    comparisonField,
    comparedRange,
    usesLatestCompletePeriod,
    dateUnitField,
    currentRange,
    weekEndingField,
  } = editor;
  const texts = useTexts();
  const { attachTarget, withFocusTransfer } = useFocusTransfer(comparedRange !== undefined);
  return (
    <SettingRows>
      <FieldRow field={dateUnitField} />
      {weekEndingField && <FieldRow field={weekEndingField} />}
      {currentRange && (
        <RangeFields range={currentRange} className="this-range-container">
          <ToggleSwitch
            className="most-recent-complete-checkbox"
            label={texts.MOST_RECENT_COMPLETE}
            checked={usesLatestCompletePeriod}
            onChange={editor.setUsesLatestCompletePeriod}
          />
        </RangeFields>
      )}
      {comparedRange && (
        <RangeFields ref={attachTarget} range={comparedRange} className="last-range-container">
          <IconButton
            className="delete-date-range-icon"
            data-item-id="delete"
            src="trashcang.svg"
            label={`${texts.IDS_BTN_REMOVE_R}: ${texts.LAST}`}
            onPress={withFocusTransfer(editor.removeComparedRange)}
          />
        </RangeFields>
      )}
      {comparisonField && <FieldRow field={comparisonField} />}
      {!comparedRange && (
        <Button
          ref={attachTarget}
          kind="text"
          className="add-date-range-button"
          onPress={withFocusTransfer(editor.addComparedRange)}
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
  const hadOutline = useRef<boolean>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: run this when another element is there.
  useLayoutEffect(() => {
    const { current: part } = shown;
    const stop = part?.matches(TAB_STOP_SELECTOR)
      ? part
      : part?.querySelector<HTMLElement>(TAB_STOP_SELECTOR);
    if (stop && hadOutline.current !== undefined && isFocusLost()) {
      focusElement(stop, { hasOutline: hadOutline.current });
    }
    hadOutline.current = undefined;
  }, [isRangeVisible]);
  const attachTarget = (element: HTMLElement | null) => {
    shown.current = element;
  };
  const withFocusTransfer =
    (change: () => void): PressHandler =>
    ({ currentTarget }) => {
      hadOutline.current = currentTarget.matches(":focus-visible");
      change();
    };
  return { attachTarget, withFocusTransfer };
}

type RangeProps = {
  ref?: Ref<HTMLElement>;
  range: DateRangeFields;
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

function FieldRow({ field }: { field: DateSetupField }) {
  const { name, label, value, open } = field;
  return <SettingRow className={name} label={label} value={value} onPress={open} />;
}
