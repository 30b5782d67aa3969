import type { CompositionEvent, MouseEvent } from "react";
import {
  type ClearIndicatorProps,
  type ContainerProps,
  components,
  type DropdownIndicatorProps,
  type GroupBase,
  type MultiValueRemoveProps,
  type OptionProps,
  type ValueContainerProps,
} from "react-select";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { OptionList } from "./OptionList.tsx";
import { OptionListPortal } from "./OptionListPortal.tsx";
import type { Option } from "./Select.tsx";

/** These components replace those of `react-select`, to change their look and behaviour. */
export const SELECT_COMPONENTS = {
  ClearIndicator: ClearButton,
  DropdownIndicator: Arrow,
  MenuList: OptionList,
  MenuPortal: OptionListPortal,
  Option: PointerOption,
  SelectContainer: Container,
  ValueContainer: SelectedValues,
};

function Arrow<Given, IsMulti extends boolean>(
  props: DropdownIndicatorProps<Given, IsMulti, GroupBase<Given>>,
) {
  return (
    <components.DropdownIndicator {...props}>
      <Icon src="backg.svg" className="select-arrow" />
    </components.DropdownIndicator>
  );
}

function ClearButton<Given, IsMulti extends boolean>(
  props: ClearIndicatorProps<Given, IsMulti, GroupBase<Given>>,
) {
  return (
    <components.ClearIndicator {...props}>
      <Icon src="x.svg" />
    </components.ClearIndicator>
  );
}

/** Shows the whole text as a tooltip, because a narrow field cuts it off. */
function SelectedValues<Given, IsMulti extends boolean>(
  props: ValueContainerProps<Given, IsMulti, GroupBase<Given>>,
) {
  const { getValue, innerProps, selectProps } = props;
  const title = getValue().map(selectProps.getOptionLabel).join(", ");
  return <components.ValueContainer {...props} innerProps={{ ...innerProps, title }} />;
}

/**
 * Highlights the option only if the pointer really moves. Otherwise, Enter would select an option that has
 * appeared below a resting pointer.
 */
function PointerOption<Given, IsMulti extends boolean>(
  props: OptionProps<Given, IsMulti, GroupBase<Given>>,
) {
  const { onMouseOver: _, onMouseMove, ...others } = props.innerProps;
  const follow = (event: MouseEvent<HTMLDivElement>) => {
    if (event.movementX !== 0 || event.movementY !== 0) onMouseMove?.(event);
  };
  return <components.Option {...props} innerProps={{ ...others, onMouseMove: follow }} />;
}

function Container<Given, IsMulti extends boolean>(
  props: ContainerProps<Given, IsMulti, GroupBase<Given>>,
) {
  const innerProps = {
    ...props.innerProps,
    onCompositionStart: hideComposition,
    onMouseDownCapture: ignoreSecondPress,
  };
  return <components.SelectContainer {...props} innerProps={innerProps} />;
}

/**
 * On-screen keyboards treat each word as a composition, during which `react-select` ignores Enter. Therefore,
 * it must not notice compositions. `ignoreStrayKeys` already stops the keys that belong to one.
 */
function hideComposition(event: CompositionEvent): void {
  event.stopPropagation();
}

/** Ignores the second half of a double click, which would close the list again. */
function ignoreSecondPress(event: MouseEvent): void {
  if (event.detail !== 2 || event.target instanceof HTMLInputElement) return;
  event.preventDefault();
  event.stopPropagation();
}

export function RemoveValueButton<Given extends Option<unknown>>(
  props: MultiValueRemoveProps<Given, true>,
) {
  const { IDS_BTN_REMOVE_R: remove } = useEmbeddedTexts();
  const innerProps = { ...props.innerProps, "aria-label": `${remove}: ${props.data.label}` };
  return (
    <components.MultiValueRemove {...props} innerProps={innerProps}>
      <Icon src="x.svg" />
    </components.MultiValueRemove>
  );
}
