import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useEffect, useState } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { MultiSelect, Select } from "../controls/Select.tsx";
import type { HostApi } from "../host/HostApi.ts";
import type { DispatchedAction, QuickActionPage } from "./QuickAction.ts";
import { QuickActions } from "./QuickActions.ts";
import "./quick-action-picker.css";

type Props = {
  hostApi: HostApi;
  /** Tells what is open at that moment. That of the first drawing stays. */
  getPage: () => QuickActionPage;
  /** It stays where it is, out of sight. */
  dialogClosed: boolean;
  /** The page is to draw it closed. */
  onClose: () => void;
  /** Each new one is run once, with the values that it names. */
  dispatchedAction?: DispatchedAction | undefined;
};

/** A small box over the dashboard for whoever would rather type than look for a menu. */
export const QuickActionPicker = observer(function QuickActionPicker(props: Props) {
  const { hostApi, getPage, dialogClosed, onClose, dispatchedAction } = props;
  const [actions] = useState(() => new QuickActions({ hostApi, getPage, onEnd: onClose }));
  useEffect(() => {
    hostApi.setMainPanelMasked?.(!dialogClosed);
    if (dialogClosed) return actions.clear();
    actions.open();
    return () => hostApi.setMainPanelMasked?.(false);
  }, [actions, hostApi, dialogClosed]);
  useEffect(() => {
    if (dispatchedAction) void actions.dispatch(dispatchedAction);
  }, [actions, dispatchedAction]);
  return (
    <section
      role="dialog"
      aria-label="Quick Actions"
      className={classNames("quick-action-dialog", dialogClosed && "dialog-closed")}
    >
      {!dialogClosed && <ActionSelect key={actions.turn} actions={actions} onClose={onClose} />}
      {!dialogClosed && actions.selected?.isParameterized && (
        <ValueSelect key={`values ${actions.turn}`} actions={actions} onClose={onClose} />
      )}
      <LoadingMask isShown={actions.isSubmitting} />
    </section>
  );
});

type PartProps = { actions: QuickActions; onClose: () => void };

const ActionSelect = observer(function ActionSelect({ actions, onClose }: PartProps) {
  const { list, selected, hasWidget } = actions;
  const groups = list.group(hasWidget);
  const options = groups.flatMap((group) => group.options);
  const chosen = selected && {
    ...{ value: "", label: selected.label ?? "", action: selected },
    ...options.find(({ action }) => action === selected),
  };
  return (
    <Select
      label="Action"
      placeholder="Pick an action..."
      options={groups}
      value={chosen ?? null}
      onSelectionChange={({ action }) => void actions.choose(action)}
      onClear={actions.clear}
      isLoading={list.isLoading}
      emptyText={list.message}
      menuPosition="absolute"
      autoFocus={!selected}
      defaultMenuIsOpen={!selected}
      formatOptionLabel={markTyped}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || (selected && isListOpen(event))) return;
        event.preventDefault();
        onClose();
      }}
    />
  );
});

/** Takes the values for an action. Enter counts for the whole choice while the list is closed. */
const ValueSelect = observer(function ValueSelect({ actions, onClose }: PartProps) {
  const { selected, options, chosen, isLoading, message } = actions;
  const label = selected?.label ?? "";
  const settings = {
    ...{ label, options, isLoading, emptyText: message },
    placeholder: `Select ${label.toLowerCase()}...`,
    menuPosition: "absolute" as const,
    autoFocus: true,
    defaultMenuIsOpen: true,
    formatOptionLabel: markTyped,
    onKeyDown(event: KeyboardEvent) {
      if (isListOpen(event)) return;
      if (event.key === "Escape") onClose();
      if (event.key === "Enter") void actions.submit();
    },
  };
  if (!selected?.isMultiSelect) {
    const pick = (option: (typeof options)[number]) => void actions.pick([option]);
    return <Select {...settings} value={chosen[0] ?? null} onSelectionChange={pick} />;
  }
  return (
    <>
      <MultiSelect {...settings} value={chosen} onSelectionChange={actions.pick} />
      {chosen.length > 0 && (
        <p className="quick-keys">
          <kbd>Esc</kbd> <kbd>Enter</kbd> applies {chosen.length}
        </p>
      )}
    </>
  );
});

function isListOpen({ target }: KeyboardEvent): boolean {
  return target instanceof Element && target.ariaExpanded === "true";
}

/** Shows where an option has what was typed. */
function markTyped({ label }: { label: string }, { inputValue }: { inputValue: string }) {
  const start = label.toLowerCase().indexOf(inputValue.trim().toLowerCase());
  const end = start + inputValue.trim().length;
  if (start < 0 || start === end) return label;
  return (
    <>
      {label.slice(0, start)}
      <mark>{label.slice(start, end)}</mark>
      {label.slice(end)}
    </>
  );
}
