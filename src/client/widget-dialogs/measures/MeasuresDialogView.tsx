import { observer } from "mobx-react-lite";
import {
  Choice,
  Choices,
  FixedOrderIcon,
  SelectedRow,
} from "../../../shared/ui/choices/Choices.tsx";
import { Pills } from "../../../shared/ui/choices/Pills.tsx";
import { Icon, IconButton } from "../../../shared/ui/Icon.tsx";
import { ApplyCancelBar } from "../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { DialogListsView } from "../DialogListsView.tsx";
import { describeDateFilters } from "./describeDateFilters.ts";
import type { MeasuresDialog } from "./MeasuresDialog.ts";
import { displayTextOf, type MeasureEntry } from "./measureEntries.ts";
import type { MeasureGroup } from "./selectedMeasures.ts";
import "./measures-dialog.css";

type Props = { dialog: MeasuresDialog };

export const MeasuresDialogView = observer(function MeasuresDialogView({ dialog }: Props) {
  const { groups, lists } = dialog;
  return (
    <>
      <DialogListsView lists={lists} onBack={lists.viewMode === "basic" ? undefined : null}>
        <Choices label={lists.title}>
          {groups.map((group, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two groups can have the same name.
            <Group key={index} dialog={dialog} group={group} />
          ))}
        </Choices>
      </DialogListsView>
      <ApplyCancelBar isAlwaysVisible cancelId="cancelChangeMeasures" applyId="applyExplore" />
    </>
  );
});

type GroupProps = Props & { group: MeasureGroup };

const Group = observer(function Group({ dialog, group }: GroupProps) {
  const { groups, lists } = dialog;
  const Row = lists.viewMode === "basic" ? BasicRow : AdvancedRow;
  return (
    <>
      {groups.some(({ name }) => name !== undefined) && (
        <GroupHeader dialog={dialog} group={group} />
      )}
      {group.rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a list can contain the same measure twice.
        <Row key={index} dialog={dialog} row={row} />
      ))}
    </>
  );
});

/**
 * The header of a group of measures. It shows the name of the group, and the filters for the dates that its
 * measures share.
 */
const GroupHeader = observer(function GroupHeader({ dialog, group }: GroupProps) {
  const { canEditDateFilters, openDateFilters, widget } = dialog;
  const { dateSetupId, name } = group;
  const texts = useTexts();
  const pills = describeDateFilters(widget.filters, dateSetupId, texts);
  return (
    <div className="measure-group">
      <h3 className="measure-group-name">{name ?? texts.UNGROUPED}</h3>
      {canEditDateFilters && dateSetupId !== undefined && (
        <IconButton
          className="date-filter-icon"
          src="filterg.svg"
          label={`${texts.EDIT_FILTERS}: ${name}`}
          onPress={() => openDateFilters(group)}
        />
      )}
      {pills.length > 0 && <Pills names={pills} />}
    </div>
  );
});

type RowProps = Props & { row: MeasureEntry };

/** A measure in basic mode, where the user can only show or hide it. */
const BasicRow = observer(function BasicRow({ dialog, row }: RowProps) {
  const texts = useTexts();
  const text = displayTextOf(row, texts);
  const isHidden = row.isHidden === true;
  if (!dialog.canHideMeasure(row)) {
    return <SelectedRow text={text} isFaint={isHidden} start={isHidden && <HiddenIcon />} />;
  }
  return (
    <Choice
      text={text}
      checked={!isHidden}
      isFaint={isHidden}
      onChoose={() => void dialog.toggleMeasureHidden(row)}
    />
  );
});

const AdvancedRow = observer(function AdvancedRow({ dialog, row }: RowProps) {
  const texts = useTexts();
  const text = displayTextOf(row, texts);
  const isHidden = row.isHidden === true;
  const canHide = dialog.canHideMeasure(row);
  return (
    <SelectedRow
      text={text}
      isFaint={isHidden}
      start={
        <>
          {row.canReorder === true && <FixedOrderIcon />}
          {isHidden && <HiddenIcon />}
        </>
      }
      end={
        <IconButton
          className="remove"
          src="trashcang.svg"
          label={`${texts.IDS_BTN_REMOVE_R}: ${text}`}
          onPress={() => void dialog.removeMeasure(row)}
        />
      }
      {...(canHide && {
        onPress: () => void dialog.toggleMeasureHidden(row),
        isPressed: !isHidden,
      })}
    />
  );
});

function HiddenIcon() {
  return <Icon src="hidden.svg" className="invisible-icon" />;
}
