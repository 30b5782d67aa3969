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
  useEffect(() => void actions.list.load(), [actions]);
  useEffect(() => {
    hostApi.setMainPanelMasked?.(!dialogClosed);
    if (dialogClosed) return undefined;
    actions.open();
    // The picker is in the centre of the page, which may be wider than the screen.
    box.current?.scrollIntoView({ block: "nearest", inline: "nearest" });
    return () => {
      actions.clear();
      hostApi.setMainPanelMasked?.(false);
    };
  }, [actions, hostApi, dialogClosed]);
  useEffect(() => {
    void actions.dispatch(dispatchedAction);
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
      {!dialogClosed && actions.selected?.isParameterized && (
        <ValueSelect key={`values ${actions.resetCount}`} actions={actions} onClose={onClose} />
      )}
      <LoadingMask isShown={actions.isSubmitting} />
    </section>
  );
});

/**
 * Returns whether the picker is closed. If it has closed itself, it stays closed until the page has rendered
 * it as closed, too.
 */
function useClosing() {
  const { dialogClosed = false, onClose } = useQuickActionState();
  const [hasEnded, setEnded] = useState(false);
  if (dialogClosed && hasEnded) setEnded(false);
  const tell = useRef(onClose);
  useLayoutEffect(() => {
    tell.current = onClose;
  });
  const close = useCallback(() => {
    setEnded(true);
    tell.current?.();
  }, []);
  return { dialogClosed: dialogClosed || hasEnded, onClose: close };
}

/** Returns a function that describes the current state of the page. */
function usePageGetter(): () => QuickActionPage {
  const { app, profileMap } = useQuickActionState();
  const { selectedWidgetId } = useAppState().view;
  const given = useRef({ app, profileMap, selectedWidgetId });
  useLayoutEffect(() => {
    given.current = { app, profileMap, selectedWidgetId };
  });
  return useCallback(() => describePage(given.current), []);
}

/** Adds defaults for everything that the page doesn't provide. */
function describePage(given: {
  readonly app: Partial<QuickActionPage> | undefined;
  readonly profileMap: ProfileMap;
  readonly selectedWidgetId: WidgetId | undefined;
}): QuickActionPage {
  const { app = {}, profileMap, selectedWidgetId = -1 } = given;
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
  const { list, selected, hasWidget } = actions;
  const groups = list.groupActions(hasWidget);
  const options = groups.flatMap((group) => group.options);
  const chosen = selected && {
    value: "",
    label: selected.label ?? "",
    action: selected,
    ...options.find(({ action }) => action === selected),
  };
  return (
    <Select
      label={texts.ACTION}
      placeholder={texts.PICK_ACTION}
      options={groups}
      value={chosen ?? null}
      onSelectionChange={({ action }) => void actions.choose(action)}
      onClear={actions.clear}
      isLoading={list.isLoading}
      failure={list.message}
      menuPosition="absolute"
      // Takes the focus if the user needn't choose any values, so that Escape works.
      autoFocus={!selected?.isParameterized}
      defaultMenuIsOpen={!selected}
      tabSelectsValue={false}
      formatOptionLabel={highlightTyped}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || (selected && isListOpen(event))) return;
        event.preventDefault();
        onClose();
      }}
    />
  );
});

/** Lets the user choose the values for an action. While the list is closed, Enter confirms the choice. */
const ValueSelect = observer(function ValueSelect({ actions, onClose }: PartProps) {
  const { selected, shownOptions: options, hiddenCount, chosen, isLoading, message } = actions;
  const texts = useEmbeddedTexts();
  const label = selected?.label ?? "";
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
    formatOptionLabel: highlightTyped,
    inputValue: actions.typed,
    onInputChange: actions.setTyped,
    onKeyDown(event: KeyboardEvent) {
      if (isListOpen(event)) {
        if (event.key === "Enter") actions.confirmTyped();
        return;
      }
      if (event.key === "Escape") onClose();
      if (event.key === "Enter") void actions.submit();
    },
  };
  const pick = (option: (typeof options)[number]) => void actions.pickValues([option]);
  return (
    <>
      {selected?.isMultiSelect ? (
        <MultiSelect {...settings} value={chosen} onSelectionChange={actions.pickValues} />
      ) : (
        <Select {...settings} value={chosen[0] ?? null} onSelectionChange={pick} />
      )}
      {(chosen.length > 0 || hiddenCount > 0) && (
        <p className="quick-keys">
          {chosen.length > 0 && (
            <span>
              {/* Only for the mouse. The focus stays in the list. */}
              <button
                type="button"
                tabIndex={-1}
                onMouseDown={(event) => event.preventDefault()}
                onClick={actions.submit}
              >
                {texts.IDS_BTN_APPLY_A} ({chosen.length})
              </button>{" "}
              <kbd>Esc</kbd> <kbd>Enter</kbd>
            </span>
          )}
          {hiddenCount > 0 && <span>{format(texts.TYPE_TO_FIND_MORE, hiddenCount)}</span>}
        </p>
      )}
    </>
  );
});

function isListOpen({ target }: KeyboardEvent): boolean {
  return target instanceof Element && target.ariaExpanded === "true";
}

function highlightTyped({ label }: { label: string }, { inputValue }: { inputValue: string }) {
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
