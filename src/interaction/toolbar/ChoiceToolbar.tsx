import { observer } from "mobx-react-lite";
import { Button } from "../../ui/Button.tsx";
import { SelectionBar } from "../../ui/headers/SelectionBar.tsx";
import { IconButton } from "../../ui/Icon.tsx";
import type { Choice } from "./Choice.ts";

/** What can be done with all that is chosen. */
export const ChoiceToolbar = observer(function ChoiceToolbar({ choice }: { choice: Choice }) {
  const { actions, backId, clear, countText, title } = choice;
  return (
    <SelectionBar
      className="page-bar"
      title={title}
      count={countText}
      backId={backId}
      onBack={clear}
    >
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
