import { observer } from "mobx-react-lite";
import { Choice, Choices, SelectedRow } from "../../../shared/ui/choices/Choices.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { ApplyCancelBar } from "../../../shared/ui/panel/PanelParts.tsx";
import { usePanelPage } from "../../../shared/ui/panel/panelPage.ts";
import {
  DragHandle,
  DropTarget,
  ReorderableList,
} from "../../../shared/ui/reorder/ReorderableList.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { DialogListsView } from "../DialogListsView.tsx";
import type { GroupByDialog } from "./GroupByDialog.ts";
import { canRemoveGroupBy, effectiveDrillPositionOf, type GroupBy } from "./groupBys.ts";
import "./group-by-dialog.css";

type Props = { dialog: GroupByDialog };

export const GroupByDialogView = observer(function GroupByDialogView({ dialog }: Props) {
  const {
    crossBy,
    makeRowCrossBy,
    lists,
    moveRow,
    listedGroupBys,
    shouldShowBottomBar,
    supportsReorder,
  } = dialog;
  const { onBack } = usePanelPage();
  const texts = useTexts();
  // If the user can make several changes one after the other, show the bar with "Apply" and "Cancel" from the
  // start. If it appeared after the first change, it would move the rows.
  const hasBar =
    shouldShowBottomBar || (lists.viewMode === "basic" && dialog.supportsAlwaysExpanded);
  return (
    <>
      <DialogListsView
        lists={lists}
        onBack={lists.searchResults && onBack ? lists.showAllNodes : undefined}
      >
        <ReorderableList
          canReorder={supportsReorder}
          onMove={(from, to) => void moveRow(from, to)}
          {...(crossBy && { onDrop: (from) => void makeRowCrossBy(from) })}
        >
          {crossBy && (
            <DropTarget>
              <button
                type="button"
                className="cross-by-item"
                data-item-id="crossByItem"
                onClick={() => void dialog.swapCrossByWithFirst()}
              >
                <span className="cross-by-item-header">{texts.CROSS_BY}</span>
                <span className="cross-by-item-text drop-slot">{crossBy.displayText}</span>
              </button>
            </DropTarget>
          )}
          <Choices label={lists.title}>
            {listedGroupBys.map((by, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a moved row keeps the focus in its new place.
              <Row key={index} dialog={dialog} by={by} />
            ))}
          </Choices>
        </ReorderableList>
      </DialogListsView>
      {hasBar && <ApplyCancelBar isAlwaysVisible cancelId="cancelGroupBy" applyId="applyExplore" />}
    </>
  );
});

type RowProps = Props & { by: GroupBy };

const Row = observer(function Row({ dialog, by }: RowProps) {
  const { firstBy, lists, makeFirstBy, supportsDragDrop } = dialog;
  const texts = useTexts();
  const drillPosition = effectiveDrillPositionOf(by);
  const text = by.displayText ?? "";
  const common = {
    text,
    isFaint: by.isFiltered === true,
    handle: supportsDragDrop && drillPosition > 0 && (
      <DragHandle label={`${texts.IDS_ST_MOVE_M} ${drillPosition}. ${text}`} />
    ),
  };
  const tap = () => void makeFirstBy(by);
  if (lists.viewMode === "basic") {
    return (
      <Choice
        {...common}
        isSingle
        checked={by === firstBy}
        disabled={drillPosition === 0}
        onChoose={tap}
        end={<ExpandButton dialog={dialog} by={by} />}
      />
    );
  }
  return (
    <SelectedRow
      {...common}
      {...(drillPosition > 0 && { onPress: tap, isPressed: by === firstBy })}
      end={
        <>
          <ExpandButton dialog={dialog} by={by} />
          {canRemoveGroupBy(by) && (
            <IconButton
              className="remove"
              src="trashcang.svg"
              label={`${texts.IDS_BTN_REMOVE_R}: ${text}`}
              onPress={() => void dialog.removeGroupBy(by)}
            />
          )}
        </>
      }
    />
  );
});

/** The button that sets whether the rows of a group-by are always expanded. */
const ExpandButton = observer(function ExpandButton({ dialog, by }: RowProps) {
  const texts = useTexts();
  if (!dialog.supportsAlwaysExpanded || by.byType === "lineItem") return null;
  return (
    <IconButton
      className="auto-expansion"
      src="expandg.svg"
      label={`${texts.IDS_GRID_EXPAND}: ${by.displayText}`}
      aria-pressed={by.isExpanded === true}
      disabled={!canRemoveGroupBy(by)}
      onPress={() => void dialog.toggleAlwaysExpanded(by)}
    />
  );
});
