import { compareStructural } from "mobx";
import {
  type KeyboardEvent,
  type KeyboardEventHandler,
  type ReactNode,
  useCallback,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import ReactSelect, {
  type AriaLiveMessages,
  type CSSObjectWithLabel,
  type FormatOptionLabelMeta,
  type GroupBase,
  type MenuPlacement,
  type MenuPosition,
} from "react-select";
import { format } from "../../../shared/text/texts.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import { findOptions, flattenOptions } from "./findOptions.ts";
import { ReactSelectStyles } from "./ReactSelectStyles.tsx";
import { RemoveValueButton, SELECT_COMPONENTS } from "./selectComponents.tsx";
import "./select.css";

export interface Option<Value = string> {
  readonly value: Value;
  readonly label: string;
  readonly isDisabled?: boolean;
}

export interface OptionGroup<Given> {
  readonly label: string;
  readonly options: readonly Given[];
}

interface SharedProps<Given extends Option<unknown>> {
  options: readonly (Given | OptionGroup<Given>)[];
  /** The name for screen readers. Not needed if a `<label>` refers to the control's `id`. */
  label?: string | undefined;
  id?: string;
  isDisabled?: boolean | undefined;
  isInvalid?: boolean | undefined;
  isLoading?: boolean;
  placeholder?: string;
  /** A CSS length, such as "300px". */
  width?: string;
  className?: string | undefined;
  classNamePrefix?: string;
  menuPlacement?: MenuPlacement;
  menuPosition?: MenuPosition;
  maxMenuHeight?: number;
  defaultMenuIsOpen?: boolean;
  /** The reason why the options could not be loaded. */
  failure?: string | undefined;
  /**
   * Called before the control handles the key. If this calls `preventDefault`, the control ignores the key.
   */
  onKeyDown?: KeyboardEventHandler<HTMLDivElement>;
  autoFocus?: boolean;
  /** If false, Tab doesn't select an option, even while the list is open. */
  tabSelectsValue?: boolean;
  /** The text that the user types to find an option, if the caller controls it. */
  inputValue?: string;
  onInputChange?: (text: string) => void;
  formatOptionLabel?: (option: Given, meta: FormatOptionLabelMeta<Given>) => ReactNode;
}

type SingleProps<Given extends Option<unknown>> = SharedProps<Given> & {
  /** The selected option, or null. If this is undefined, the control stores the selection itself. */
  value?: Given | null | undefined;
  /** The value of the option that is selected at first. */
  initialValue?: Given["value"];
  onSelectionChange?: (option: Given) => void;
  /** Called when the user removes the selection. Without this function, the user can't do so. */
  onClear?: () => void;
};

/** A list from which the user selects one option. Typing filters the options. */
export function Select<Given extends Option<unknown>>(props: SingleProps<Given>) {
  const { value, initialValue, onSelectionChange, onClear, ...others } = props;
  const [ownValue, setOwnValue] = useState(() => findOption(others.options, initialValue));
  const settings = useReactSelectProps(others);
  const chosen = value === undefined ? ownValue : value;
  return (
    <ReactSelectStyles>
      <ReactSelect<Given, false, GroupBase<Given>>
        {...settings}
        isClearable={onClear !== undefined}
        value={chosen && findListedOption(settings.options, chosen)}
        onChange={(option) => {
          if (!option) return onClear?.();
          setOwnValue(option);
          onSelectionChange?.(option);
        }}
      />
    </ReactSelectStyles>
  );
}

type MultiProps<Given extends Option<unknown>> = SharedProps<Given> & {
  value: readonly Given[];
  /** Called with all selected options. */
  onSelectionChange: (options: readonly Given[]) => void;
};

/** A list from which the user selects several options. */
export function MultiSelect<Given extends Option<unknown>>(props: MultiProps<Given>) {
  const { value, onSelectionChange, ...others } = props;
  return (
    <ReactSelectStyles>
      <ReactSelect<Given, true, GroupBase<Given>>
        {...useReactSelectProps(others, value)}
        isMulti
        components={{ ...SELECT_COMPONENTS, MultiValueRemove: RemoveValueButton }}
        closeMenuOnSelect={false}
        value={value}
        onChange={onSelectionChange}
      />
    </ReactSelectStyles>
  );
}

/**
 * Returns the previous object if the new one has the same content. Otherwise, an open list would lose its
 * highlighted option when the caller passes a copy of the options.
 */
function useStableValue<Value>(value: Value): Value {
  const [stableValue, setStableValue] = useState(value);
  if (stableValue === value || compareStructural(stableValue, value)) return stableValue;
  setStableValue(value);
  return value;
}

/** The parts of a `react-select` control that this file uses. */
interface ReactSelectInstance {
  readonly props: { readonly isMulti: boolean; readonly menuIsOpen: boolean };
  readonly state: { readonly focusedOption: unknown };
  focusOption(direction: "first"): void;
  selectOption(option: unknown): void;
}

/**
 * Selects the highlighted option when the user presses Tab. A list for several options stays open after each
 * selection, so Tab only selects one if the user has typed something.
 */
function selectFocusedOption(
  { props, state, selectOption }: ReactSelectInstance,
  typed: string,
): void {
  const isIntended = props.menuIsOpen && (!props.isMulti || typed !== "");
  if (isIntended && state.focusedOption) selectOption(state.focusedOption);
}

/**
 * Returns the properties for `react-select` that both controls share. The list leaves out the `selected`
 * options.
 */
function useReactSelectProps<Given extends Option<unknown>>(
  props: SharedProps<Given>,
  selected: readonly Given[] = [],
) {
  const { width, className, classNamePrefix, label, id, isInvalid, failure, ...rest } = props;
  const { tabSelectsValue = true, ...others } = rest;
  const options = useStableValue(others.options);
  const [ownTyped, setOwnTyped] = useState("");
  const typed = others.inputValue ?? ownTyped;
  // `react-select` would check all options several times for each key, so filter them here.
  const found = useMemo(() => findOptions(options, typed), [options, typed]);
  const list = useRef<ReactSelectInstance>(null);
  // Highlights the first match. Otherwise, `react-select` would keep the previous option highlighted, as long
  // as it matches, too.
  useLayoutEffect(() => {
    if (typed !== "") list.current?.focusOption("first");
  }, [typed]);
  const texts = useEmbeddedTexts();
  const emptyReason = explainEmptyList(props, typed, texts);
  const selectedValues = new Set(selected.map(({ value }) => value));
  const availableOptions = flattenOptions(found).filter(({ value }) => !selectedValues.has(value));
  // If the list is open from the start, `react-select` doesn't announce the options of the first render to
  // screen readers. Therefore, the options are only added after the first render.
  const [isDrawn, setDrawn] = useState(!others.defaultMenuIsOpen);
  useLayoutEffect(() => setDrawn(true), []);
  return {
    ref: useCallback((select: ReactSelectInstance | null) => {
      list.current = select;
    }, []),
    // By default, `react-select` numbers its ids. If the page uses it, too, both copies would have the same
    // ids.
    instanceId: useId(),
    unstyled: true as const,
    menuPosition: "fixed" as const,
    menuPlacement: "auto" as const,
    maxMenuHeight: 200,
    placeholder: others.isDisabled ? "" : texts.CHOOSE_OPTION,
    noOptionsMessage: () =>
      failure === undefined ? (
        emptyReason
      ) : (
        <span className="embedded-select-failure">{failure}</span>
      ),
    loadingMessage: () => emptyReason,
    ariaLiveMessages: makeAriaMessages(texts, typed, availableOptions.length || emptyReason),
    filterOption: null,
    components: SELECT_COMPONENTS,
    // By default, the control loses the focus on devices with a touch screen. But laptops with one also have
    // a keyboard.
    blurInputOnSelect: false,
    ...others,
    options: isDrawn ? found : [],
    onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
      // If the user holds Backspace to delete the typed text, this must not delete the selected options as
      // well.
      const isHeldTooLong = event.key === "Backspace" && event.repeat && typed === "";
      if (isHeldTooLong) event.preventDefault();
      else others.onKeyDown?.(event);
      const isSelectingWithTab = event.key === "Tab" && !event.shiftKey && tabSelectsValue;
      if (isSelectingWithTab && list.current) selectFocusedOption(list.current, typed);
    },
    // Tab is handled above, because `react-select` would keep the focus in the control.
    tabSelectsValue: false,
    onInputChange(text: string) {
      setOwnTyped(text);
      others.onInputChange?.(text);
    },
    ...(id && { inputId: id }),
    "aria-label": label,
    "aria-invalid": isInvalid,
    classNamePrefix: classNamePrefix ?? "embedded-select",
    className: classNames("embedded-select-class", isInvalid && "is-invalid", className),
    styles: {
      container: (base: CSSObjectWithLabel) => ({ ...base, ...(width && { width }) }),
      // The outline of `react-select` is `!important`, and would replace the focus ring.
      control: ({ outline: _, ...base }: CSSObjectWithLabel) => base,
    },
  };
}

function explainEmptyList<Given extends Option<unknown>>(
  { isLoading, failure }: SharedProps<Given>,
  typed: string,
  texts: EmbeddedTexts,
): string {
  if (isLoading) return texts.LOADING;
  return failure ?? (typed === "" ? texts.NO_DATA_AVAILABLE : texts.MEMBER_SEARCH_NO_RESULTS);
}

/**
 * Returns the texts for screen readers, which replace the English ones of `react-select`. `found` is the
 * number of options, or the reason why there are none.
 */
function makeAriaMessages<Given>(texts: EmbeddedTexts, typed: string, found: number | string) {
  const messages: AriaLiveMessages<Given, boolean, GroupBase<Given>> = {
    guidance({ context }) {
      if (context !== "menu") return "";
      if (typeof found === "string") return found;
      return typed === "" ? "" : format(texts.OPTIONS_FOUND, found);
    },
    onFilter: () => "",
    // Announces a selected value, because it has no role for screen readers. On Apple's devices,
    // `react-select` doesn't mark the highlighted option, so announce that, too.
    onFocus: ({ context, isAppleDevice, label = "" }) =>
      context === "value" || isAppleDevice ? label : "",
    onChange({ action, label, labels }) {
      const names = label || labels.join(", ");
      const isRemoved = /^(?:deselect|remove|pop|clear)/.test(action);
      return isRemoved && names ? format(texts.OPTION_REMOVED, names) : names;
    },
  };
  return messages;
}

function findOption<Given extends Option<unknown>>(
  options: SharedProps<Given>["options"],
  value: Given["value"] | undefined,
): Given | null {
  if (value === undefined) return null;
  return flattenOptions(options).find((option) => option.value === value) ?? null;
}

/**
 * Returns the object in the list for the selected option, which may be a copy. The list only scrolls to the
 * selected option if it contains the same object.
 */
function findListedOption<Given extends Option<unknown>>(
  options: SharedProps<Given>["options"],
  chosen: Given,
): Given {
  const all = flattenOptions(options);
  return all.includes(chosen) ? chosen : (findOption(all, chosen.value) ?? chosen);
}
