import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { SelectionBar } from "../../../shared/ui/headers/SelectionBar.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import type { ToolbarSelection } from "./ToolbarSelection.ts";

type Props = {
  selection: ToolbarSelection;
  /** Shown before the buttons for the selected rows or dates. */
  children?: ReactNode;
};

/** Replaces the dashboard's toolbar while rows or dates are selected. */
export const SelectionToolbar = observer(function SelectionToolbar({ selection, children }: Props) {
  const { actions, backButtonId, clear, countText, title } = selection;
  return (
    <SelectionBar
      className="page-bar"
      title={title}
      count={countText}
      backId={backButtonId}
      onBack={clear}
    >
      {children}
      {actions.map(({ id, text, icon, isDisabled = false, run }) => {
        const common = { "data-item-id": id, disabled: isDisabled, onPress: run };
        if (icon) return <IconButton key={id} {...common} src={icon} label={text} />;
        return (
          <Button key={id} {...common}>
            {text}
          </Button>
        );
      })}
    </SelectionBar>
  );
});
