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
import { findOptions, listAll } from "./findOptions.ts";
import { PackageStyles } from "./PackageStyles.tsx";
import { PARTS, RemoveButton } from "./selectParts.tsx";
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
  /** Names it for screen readers, where no label beside it has its `id`. */
  label?: string | undefined;
  id?: string;
  isDisabled?: boolean | undefined;
  isInvalid?: boolean | undefined;
  isLoading?: boolean;
  placeholder?: string;
  /** A length, such as "300px". */
  width?: string;
  className?: string | undefined;
  classNamePrefix?: string;
  menuPlacement?: MenuPlacement;
  menuPosition?: MenuPosition;
  maxMenuHeight?: number;
  /** The list is open from the start. */
  defaultMenuIsOpen?: boolean;
  /** Why there are no options, where they could not be read. */
  failure?: string | undefined;
  /** Hears the keys first, and keeps those to itself whose default it prevents. */
  onKeyDown?: KeyboardEventHandler<HTMLDivElement>;
  autoFocus?: boolean;
  /** If false, Tab only leads on, also while the list is open. */
  tabSelectsValue?: boolean;
  /** What is typed to find an option, where somebody else has to know it. */
  inputValue?: string;
  onInputChange?: (text: string) => void;
  formatOptionLabel?: (option: Given, meta: FormatOptionLabelMeta<Given>) => ReactNode;
}

type SingleProps<Given extends Option<unknown>> = SharedProps<Given> & {
  /** The chosen option; null for none. Without it, the control itself remembers the choice. */
  value?: Given | null | undefined;
  /** The value of the option that is chosen at first. */
  iValue?: Given["value"];
  onSelectionChange?: (option: Given) => void;
  /** Lets users take their choice back. */
  onClear?: () => void;
};

/** One of many, found by typing. */
export function Select<Given extends Option<unknown>>(props: SingleProps<Given>) {
  const { value, iValue, onSelectionChange, onClear, ...others } = props;
  const [ownValue, setOwnValue] = useState(() => findOption(others.options, iValue));
  const settings = usePackageProps(others);
  const chosen = value === undefined ? ownValue : value;
  return (
    <PackageStyles>
      <ReactSelect<Given, false, GroupBase<Given>>
        {...settings}
        isClearable={onClear !== undefined}
        value={chosen && findDrawn(settings.options, chosen)}
        onChange={(option) => {
          if (!option) return onClear?.();
          setOwnValue(option);
          onSelectionChange?.(option);
        }}
      />
    </PackageStyles>
  );
}

type MultiProps<Given extends Option<unknown>> = SharedProps<Given> & {
  value: readonly Given[];
  /** Gets all that are chosen now. */
  onSelectionChange: (options: readonly Given[]) => void;
};

/** Several of many. */
export function MultiSelect<Given extends Option<unknown>>(props: MultiProps<Given>) {
  const { value, onSelectionChange, ...others } = props;
  return (
    <PackageStyles>
      <ReactSelect<Given, true, GroupBase<Given>>
        {...usePackageProps(others, value)}
        isMulti
        components={{ ...PARTS, MultiValueRemove: RemoveButton }}
        closeMenuOnSelect={false}
        value={value}
        onChange={onSelectionChange}
      />
    </PackageStyles>
  );
}

/** What was drawn before, if it says the same. With other options, an open list would lose its place. */
function useSteady<Given>(given: Given): Given {
  const [held, hold] = useState(given);
  if (held === given || compareStructural(held, given)) return held;
  hold(given);
  return given;
}

/** What the package's own part knows of the option that the keys have come to. */
interface PointedList {
  readonly props: { readonly isMulti: boolean; readonly menuIsOpen: boolean };
  readonly state: { readonly focusedOption: unknown };
  focusOption(direction: "first"): void;
  selectOption(option: unknown): void;
}

/** Of several, Tab takes one only for who has typed it: the list stays open for more after each. */
function takePointed({ props, state, selectOption }: PointedList, typed: string): void {
  const isMeant = props.menuIsOpen && (!props.isMulti || typed !== "");
  if (isMeant && state.focusedOption) selectOption(state.focusedOption);
}

/**
 * What both pass on, with the looks of their own style sheet in place of the package's. The list leaves
 * out what is taken.
 */
function usePackageProps<Given extends Option<unknown>>(
  props: SharedProps<Given>,
  taken: readonly Given[] = [],
) {
  const { width, className, classNamePrefix, label, id, isInvalid, failure, ...rest } = props;
  const { tabSelectsValue = true, ...others } = rest;
  const options = useSteady(others.options);
  const [ownTyped, setOwnTyped] = useState("");
  const typed = others.inputValue ?? ownTyped;
  // The package would go through all of them several times for each key.
  const found = useMemo(() => findOptions(options, typed), [options, typed]);
  const list = useRef<PointedList>(null);
  // The package would stay at what was chosen before, as long as that is found as well.
  useLayoutEffect(() => {
    if (typed !== "") list.current?.focusOption("first");
  }, [typed]);
  const texts = useEmbeddedTexts();
  const whyEmpty = explainEmpty(props, typed, texts);
  const takenValues = new Set(taken.map(({ value }) => value));
  const offered = listAll(found).filter(({ value }) => !takenValues.has(value));
  // Of a list that is open from the start, the package tells no option that was there at once.
  const [isDrawn, setDrawn] = useState(!others.defaultMenuIsOpen);
  useLayoutEffect(() => setDrawn(true), []);
  return {
    ref: useCallback((select: PointedList | null) => {
      list.current = select;
    }, []),
    // The package counts its own, as would another copy of it in the page.
    instanceId: useId(),
    unstyled: true as const,
    menuPosition: "fixed" as const,
    menuPlacement: "auto" as const,
    maxMenuHeight: 200,
    placeholder: others.isDisabled ? "" : texts.CHOOSE_OPTION,
    noOptionsMessage: () =>
      failure === undefined ? whyEmpty : <span className="embedded-select-failure">{failure}</span>,
    loadingMessage: () => whyEmpty,
    ariaLiveMessages: makeMessages(texts, typed, offered.length || whyEmpty),
    filterOption: null,
    components: PARTS,
    // Laptops with a touch screen have keys as well.
    blurInputOnSelect: false,
    ...others,
    options: isDrawn ? found : [],
    onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
      // Held to take back what was typed, it would go on with what is chosen.
      const isOver = event.key === "Backspace" && event.repeat && typed === "";
      if (isOver) event.preventDefault();
      else others.onKeyDown?.(event);
      const isTaking = event.key === "Tab" && !event.shiftKey && tabSelectsValue;
      if (isTaking && list.current) takePointed(list.current, typed);
    },
    // The package would keep the focus after it.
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
      // The package's own is important, and would hide where the keyboard is.
      control: ({ outline: _, ...base }: CSSObjectWithLabel) => base,
    },
  };
}

/** What a list says where it has no options. */
function explainEmpty<Given extends Option<unknown>>(
  { isLoading, failure }: SharedProps<Given>,
  typed: string,
  texts: EmbeddedTexts,
): string {
  if (isLoading) return texts.LOADING;
  return failure ?? (typed === "" ? texts.NO_DATA_AVAILABLE : texts.MEMBER_SEARCH_NO_RESULTS);
}

/**
 * What screen readers hear beyond roles and states, in place of the package's own English sentences.
 * `found` is the number of options, or why there are none.
 */
function makeMessages<Given>(texts: EmbeddedTexts, typed: string, found: number | string) {
  const messages: AriaLiveMessages<Given, boolean, GroupBase<Given>> = {
    guidance({ context }) {
      if (context !== "menu") return "";
      if (typeof found === "string") return found;
      return typed === "" ? "" : format(texts.OPTIONS_FOUND, found);
    },
    onFilter: () => "",
    // Chosen values have no role, and on Apple's devices the package leaves out which option is meant.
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
  return listAll(options).find((option) => option.value === value) ?? null;
}

/** The list opens where it has the very object that is chosen, of which a page may have made another. */
function findDrawn<Given extends Option<unknown>>(
  options: SharedProps<Given>["options"],
  chosen: Given,
): Given {
  const all = listAll(options);
  return all.includes(chosen) ? chosen : (findOption(all, chosen.value) ?? chosen);
}
