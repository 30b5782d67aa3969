import { observer } from "mobx-react-lite";
import { useLayoutEffect, useRef } from "react";
import { DragHandle, ReorderableList } from "../../../shared/ui/reorder/ReorderableList.tsx";
import { Button } from "../../controls/Button.tsx";
import { Checkbox } from "../../controls/choices/Checkbox.tsx";
import { Select } from "../../controls/choices/Select.tsx";
import { IconButton } from "../../controls/IconButton.tsx";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { COLUMN_AXIS, type MultiSort } from "./MultiSort.ts";
import type { Sort, SortableField } from "./readSorts.ts";
import "./sort-axis.css";

type Props = { state: MultiSort; name: string; axisIndex: number };

/**
 * The part of the sort dialog for either the rows or the columns. It lists the fields that sort them,
 * starting with the most important one.
 */
export const SortAxis = observer(function SortAxis({ state, name, axisIndex }: Props) {
  const texts = useEmbeddedTexts();
  const axis = useRef<HTMLElement>(null);
  const isColumns = axisIndex === COLUMN_AXIS;
  const isHidden = isColumns && state.isColumnSortHidden;
  const sorts = state.listSortLines(axisIndex);
  const isAdding = useRef(false);
  useLayoutEffect(() => {
    if (!isAdding.current) return;
    isAdding.current = false;
    const fields = axis.current?.querySelectorAll<HTMLElement>(".multi-sort-field-select input");
    fields?.[sorts.length - 1]?.focus();
  }, [sorts.length]);
  const add = () => {
    isAdding.current = true;
    state.addSort(axisIndex);
  };
  const remove = (sort: Sort) => {
    // Move the focus from the delete button, which is about to disappear.
    axis.current?.querySelector<HTMLElement>(".add-btn")?.focus();
    state.deleteSort(sort);
  };
  return (
    <section ref={axis} className="axis" aria-label={name}>
      {state.hasMultipleAxes && (
        <header className="axis-header">
          {name}
          {isColumns && state.canFollowRows && (
            <Checkbox
              className="sync-row-sort"
              box={{ id: "isRowActive", className: "is-row-active" }}
              label={texts.SYNC_ROW_SORT}
              checked={state.isRowSyncActive}
              onChange={state.toggleSharedSortOrder}
            />
          )}
        </header>
      )}
      <div className="axis-sorts" data-hidden={isHidden || undefined}>
        <ReorderableList onMove={(from, to) => state.moveSort(axisIndex, from, to)}>
          {sorts.map((sort, index) => (
            <SortRow
              // biome-ignore lint/suspicious/noArrayIndexKey: with these keys, a moved row keeps the focus.
              key={index}
              state={state}
              sort={sort}
              position={index + 1}
              onDelete={() => remove(sort)}
            />
          ))}
        </ReorderableList>
        <div className="multi-sort-add-btn">
          <Button ui="green" className="add-btn" text={texts.ADD_SORT} isRepeatable handler={add} />
        </div>
      </div>
    </section>
  );
});

type RowProps = { state: MultiSort; sort: Sort; position: number; onDelete: () => void };

const SortRow = observer(function SortRow({ state, sort, position, onDelete }: RowProps) {
  const texts = useEmbeddedTexts();
  const fields = state.listSelectableFields(sort);
  const options = toGroupedOptions(fields);
  const selected = options.flatMap((group) => group.options).find(({ value }) => value === sort.id);
  const name = selected ? formatFieldName(selected.field) : "";
  const isAscending = sort.direction === "ascending";
  return (
    <div className="multi-sort-selection">
      <DragHandle label={`${texts.IDS_ST_MOVE_M} ${position}. ${name}`} />
      <Select
        className="multi-sort-field-select"
        label={name || texts.CUSTOM_SORT}
        options={options}
        value={selected ?? null}
        formatOptionLabel={({ field }, { context }) =>
          context === "value" ? formatFieldName(field) : <GroupedField field={field} />
        }
        onSelectionChange={({ field }) => state.setSortField(sort, field)}
      />
      <IconButton
        className={`multi-sort-btn sort-btn-icon ${isAscending ? "sort-is-asc" : "sort-is-desc"}`}
        src={isAscending ? "sortasc.svg" : "sortdesc.svg"}
        label={isAscending ? texts.SORT_ASCENDING : texts.SORT_DESCENDING}
        onPress={() => state.toggleSortDirection(sort)}
      />
      {state.canDeleteSort(sort.axisIndex) ? (
        <IconButton
          className="multi-sort-btn trash-btn-icon"
          src="trashcang.svg"
          label={`${texts.DELETE}: ${name}`}
          isDestructive
          onPress={onDelete}
        />
      ) : (
        <span className="multi-sort-btn single-trash" />
      )}
    </div>
  );
});

/**
 * The name of a field and, only for screen readers, that of its group. Without it, fields with the same name
 * in several groups would sound the same.
 */
function GroupedField({ field: { text, groupName } }: { field: SortableField }) {
  return (
    <>
      {text}
      {groupName && <span className="unseen"> ({groupName})</span>}
    </>
  );
}

/** Returns the options for the list of fields. The groups are in the order of their first fields. */
function toGroupedOptions(fields: readonly SortableField[]) {
  return [...new Set(fields.map(({ groupName }) => groupName))].map((label) => ({
    label,
    options: fields
      .filter(({ groupName }) => groupName === label)
      .map((field) => ({ value: field.id, label: field.text, field })),
  }));
}

function formatFieldName({ text, groupName }: SortableField): string {
  return groupName ? `${text} (${groupName})` : text;
}
