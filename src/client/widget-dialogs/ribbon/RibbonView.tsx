import { observer } from "mobx-react-lite";
import { classNames } from "../../../shared/ui/classNames.ts";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { Ribbon } from "./Ribbon.ts";
import "./ribbon.css";

export const RibbonView = observer(function RibbonView({ ribbon }: { ribbon: Ribbon }) {
  const { buttons, canOpen, activeButtonId, openDialog } = ribbon;
  const texts = useTexts();
  return (
    <div role="toolbar" aria-label={texts.EXPLORE} className="ribbon-panel" data-item-id="ribbon">
      {buttons.map((button) => (
        <IconButton
          key={button.id}
          isLabelVisible
          data-item-id={button.id}
          src={button.icon}
          label={texts[button.text]}
          className={classNames("ribbon-button", button.className)}
          aria-expanded={activeButtonId === button.id}
          disabled={!canOpen(button)}
          onPress={({ currentTarget }) => openDialog(button, currentTarget)}
        />
      ))}
    </div>
  );
});
