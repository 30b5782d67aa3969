import { observer } from "mobx-react-lite";
import {
  type KeyboardEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { format } from "../../shared/text/texts.ts";
import { classNames } from "../../shared/ui/classNames.ts";
import { MultiSelect, Select } from "../controls/choices/Select.tsx";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { useAppState } from "../host/AppState.tsx";
import type { HostApi, WidgetId } from "../host/HostApi.ts";
import { getSid } from "../host/page.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import type { ProfileMap, QuickActionPage } from "./QuickAction.ts";
import { useQuickActionState } from "./QuickActionState.tsx";
import { QuickActions } from "./QuickActions.ts";
import "./quick-action-picker.css";

type Props = {
  /** Only the first value is used. Later ones are ignored. */
  hostApi?: HostApi;
};

const NO_HOST: HostApi = {};

/** A small box above the dashboard, for users who would rather type a command than search the menus. */
export const QuickActionPicker = observer(function QuickActionPicker(props: Props) {
  const [hostApi] = useState(() => props.hostApi ?? NO_HOST);
  const texts = useEmbeddedTexts();
  const { dispatchedAction } = useQuickActionState();
  const { dialogClosed, onClose } = useClosing();
  const getPage = usePageGetter();
  const [actions] = useState(() => new QuickActions({ hostApi, getPage, onEnd: onClose }));
  const box = useRef<HTMLElement>(null);
  // Load the list in advance, so that the user can open the picker and type at once.
  useEffect(() => void actions.actionList.load(), [actions]);
  useEffect(() => {
    hostApi.setMainPanelMasked?.(!dialogClosed);
    if (dialogClosed) return undefined;
    actions.resetAndLoadActions();
    // The picker is in the centre of the page, which may be wider than the screen.
    box.current?.scrollIntoView({ block: "nearest", inline: "nearest" });
    return () => {
      actions.cancelAction();
      hostApi.setMainPanelMasked?.(false);
    };
  }, [actions, hostApi, dialogClosed]);
  useEffect(() => {
    void actions.runDispatchedAction(dispatchedAction);
  }, [actions, dispatchedAction]);
  return (
    <section
      ref={box}
      role="dialog"
      aria-label={texts.QUICK_ACTIONS}
      className={classNames("quick-action-dialog", dialogClosed && "dialog-closed")}
      onKeyDownCapture={ignoreFirstSpace}
      onKeyDown={trapFocus}
    >
      {!dialogClosed && (
        <ActionSelect key={actions.resetCount} actions={actions} onClose={onClose} />
      )}
      {!dialogClosed && actions.selectedAction?.isParameterized && (
        <ValueSelect key={`values ${actions.resetCount}`} actions={actions} onClose={onClose} />
      )}
      <LoadingMask isShown={actions.isSubmitting} />
    </section>
  );
});

/**
 * Returns whether the picker is closed, and a function that closes it. The picker then stays closed until the
 * page has also rendered it as closed.
 */
function useClosing() {
  const { dialogClosed = false, onClose } = useQuickActionState();
  const [hasClosedItself, setClosedItself] = useState(false);
  if (dialogClosed && hasClosedItself) setClosedItself(false);
  const latestOnClose = useRef(onClose);
  useLayoutEffect(() => {
    latestOnClose.current = onClose;
  });
  const close = useCallback(() => {
    setClosedItself(true);
    latestOnClose.current?.();
  }, []);
  return { dialogClosed: dialogClosed || hasClosedItself, onClose: close };
}

/** Returns a function that describes the current state of the page. */
function usePageGetter(): () => QuickActionPage {
  const { app, profileMap } = useQuickActionState();
  const { selectedWidgetId } = useAppState().view;
  const latest = useRef({ app, profileMap, selectedWidgetId });
  useLayoutEffect(() => {
    latest.current = { app, profileMap, selectedWidgetId };
  });
  return useCallback(() => describePage(latest.current), []);
}

/** Adds defaults for everything that the page doesn't provide. */
function describePage(state: {
  readonly app: Partial<QuickActionPage> | undefined;
  readonly profileMap: ProfileMap;
  readonly selectedWidgetId: WidgetId | undefined;
}): QuickActionPage {
  const { app = {}, profileMap, selectedWidgetId = -1 } = state;
  return {
    dashboardSessionId: app.dashboardSessionId ?? getSid() ?? "",
    clientMode: app.clientMode,
    widgetId: app.widgetId ?? selectedWidgetId,
    selectedWidget: app.selectedWidget,
    availableWidgets: app.availableWidgets ?? [],
    widgetConfigs: app.widgetConfigs ?? [],
    profileMap: app.profileMap ?? profileMap,
  };
}

/** Ignores a space in an empty field, because it would select an option. */
function ignoreFirstSpace(event: KeyboardEvent): void {
  const { key, target } = event;
  if (key !== " " || !(target instanceof HTMLInputElement) || target.value !== "") return;
  event.preventDefault();
  event.stopPropagation();
}

/** Keeps the focus in the picker while it is open. */
function trapFocus(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== "Tab") return;
  const fields = [...event.currentTarget.querySelectorAll("input")];
  const [last, next] = event.shiftKey ? [fields[0], fields.at(-1)] : [fields.at(-1), fields[0]];
  if (event.target !== last) return;
  event.preventDefault();
  next?.focus();
}

type PartProps = { actions: QuickActions; onClose: () => void };

const ActionSelect = observer(function ActionSelect({ actions, onClose }: PartProps) {
  const texts = useEmbeddedTexts();
  const { actionList, selectedAction, isWidgetSelected } = actions;
  const groups = actionList.listSelectableGroups(isWidgetSelected);
  const options = groups.flatMap((group) => group.options);
  const chosen = selectedAction && {
    value: "",
    label: selectedAction.label ?? "",
    action: selectedAction,
    ...options.find(({ action }) => action === selectedAction),
  };
  return (
    <Select
      label={texts.ACTION}
      placeholder={texts.PICK_ACTION}
      options={groups}
      value={chosen ?? null}
      onSelectionChange={({ action }) => void actions.startAction(action)}
      onClear={actions.cancelAction}
      isLoading={actionList.isLoading}
      failure={actionList.message}
      menuPosition="absolute"
      // If the action needs no values, this is the only field. It takes the focus, so that Escape works.
      autoFocus={!selectedAction?.isParameterized}
      defaultMenuIsOpen={!selectedAction}
      tabSelectsValue={false}
      formatOptionLabel={highlightTypedText}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || (selectedAction && isListOpen(event))) return;
        event.preventDefault();
        onClose();
      }}
    />
  );
});

/** Lets the user choose the values for an action. While the list is closed, Enter confirms the choice. */
const ValueSelect = observer(function ValueSelect({ actions, onClose }: PartProps) {
  const {
    selectedAction,
    shownOptions: options,
    hiddenOptionCount,
    selectedOptions,
    isLoading,
    message,
  } = actions;
  const texts = useEmbeddedTexts();
  const label = selectedAction?.label ?? "";
  const settings = {
    label,
    options,
    isLoading,
    failure: message,
    placeholder: format(texts.PICK_VALUE, label.toLowerCase()),
    menuPosition: "absolute" as const,
    autoFocus: true,
    defaultMenuIsOpen: true,
    tabSelectsValue: false,
    formatOptionLabel: highlightTypedText,
    inputValue: actions.typedText,
    onInputChange: actions.setTypedText,
    onKeyDown(event: KeyboardEvent) {
      if (isListOpen(event)) {
        if (event.key === "Enter") actions.confirmTypedText();
        return;
      }
      if (event.key === "Escape") onClose();
      if (event.key === "Enter") void actions.submitSelection();
    },
  };
  const selectValue = (option: (typeof options)[number]) => void actions.selectOptions([option]);
  return (
    <>
      {selectedAction?.isMultiSelect ? (
        <MultiSelect
          {...settings}
          value={selectedOptions}
          onSelectionChange={actions.selectOptions}
        />
      ) : (
        <Select {...settings} value={selectedOptions[0] ?? null} onSelectionChange={selectValue} />
      )}
      {(selectedOptions.length > 0 || hiddenOptionCount > 0) && (
        <p className="quick-keys">
          {selectedOptions.length > 0 && (
            <span>
              {/* Only for the mouse. The focus stays in the list. */}
              <button
                type="button"
                tabIndex={-1}
                onMouseDown={(event) => event.preventDefault()}
                onClick={actions.submitSelection}
              >
                {texts.IDS_BTN_APPLY_A} ({selectedOptions.length})
              </button>{" "}
              <kbd>Esc</kbd> <kbd>Enter</kbd>
            </span>
          )}
          {hiddenOptionCount > 0 && (
            <span>{format(texts.TYPE_TO_FIND_MORE, hiddenOptionCount)}</span>
          )}
        </p>
      )}
    </>
  );
});

function isListOpen({ target }: KeyboardEvent): boolean {
  return target instanceof Element && target.ariaExpanded === "true";
}

function highlightTypedText({ label }: { label: string }, { inputValue }: { inputValue: string }) {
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
