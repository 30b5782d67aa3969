import type { ReactNode } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { ToggleSwitch } from "../../../shared/ui/fields/ToggleSwitch.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { Fact, Facts } from "../../../shared/ui/panel/Facts.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { SetupField, SetupMenu, SetupRangeFields } from "./SetupMenu.ts";

/** What can be changed about one date setup. */
export function SetupMenuView({ menu }: { menu: SetupMenu }) {
  const { comparison, lastRange, mostRecentComplete, resolution, thisRange, weekEnding } = menu;
  const texts = useTexts();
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
        <Range range={lastRange} className="last-range-container">
          <IconButton
            className="delete-date-range-icon"
            data-item-id="delete"
            src="trashcang.svg"
            label={`${texts.IDS_BTN_REMOVE_R} ${texts.LAST}`}
            onPress={menu.deleteRange}
          />
        </Range>
      )}
      {comparison && <Field field={comparison} />}
      {!lastRange && (
        <Button kind="text" className="add-date-range-button" onPress={menu.addRange}>
          + {texts.ADD_DATE_RANGE}
        </Button>
      )}
    </Facts>
  );
}

type RangeProps = { range: SetupRangeFields; className: string; children: ReactNode };

function Range({ range, className, children }: RangeProps) {
  const { end, preset, start } = range;
  return (
    <section className={`date-range ${className}`}>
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
