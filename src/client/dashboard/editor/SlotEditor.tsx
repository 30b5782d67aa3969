import { observer } from "mobx-react-lite";
import { type CSSProperties, useLayoutEffect, useRef } from "react";
import { isFocusLost } from "../../../shared/ui/focus.ts";
import { Icon, IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { IndicatorBar } from "../../layouts/IndicatorBar.tsx";
import { Carousel } from "../../layouts/slots/Carousel.tsx";
import type { Slot } from "../../layouts/slots/SlotLayout.ts";
import { WidgetIcon } from "../../widgets/WidgetIcon.tsx";

type Props = {
  slot: Slot;
  /** Starts at 1. */
  number: number;
  style: CSSProperties;
  /** Whether the dialog for selecting widgets covers the editor. */
  isDialogOpen: boolean;
  onSelect: () => void;
  /** Called to remove the visible widget. */
  onRemove: () => void;
};

export const SlotEditor = observer(function SlotEditor(props: Props) {
  const { slot, number, style, isDialogOpen, onSelect, onRemove } = props;
  const track = useRef<HTMLDivElement>(null);
  const texts = useTexts();
  const button = useSlotFocus(slot.visibleWidget === undefined, isDialogOpen);
  if (!slot.visibleWidget) {
    return (
      <button
        ref={button}
        type="button"
        className="slot-editor tap-to-select-btn primary-border-color"
        data-item-id={`slot${number}`}
        aria-label={`${texts.TAP_TO_SELECT_WIDGET} (${number})`}
        style={style}
        onClick={onSelect}
      >
        <span className="tap-to-select-text secondary-background-color secondary-font-color">
          {texts.TAP_TO_SELECT_WIDGET}
        </span>
        <Icon src="add.svg" className="tap-to-select-icon" />
      </button>
    );
  }
  return (
    <section className="slot-editor" data-item-id={`slot${number}`} style={style}>
      <div className="slot-editor-labels">
        <Carousel
          slot={slot}
          track={track}
          drawWidget={(widget) => (
            <div className="carousel-label">
              <p className="carousel-label-text">{widget.title}</p>
              <WidgetIcon widget={widget} />
            </div>
          )}
        />
      </div>
      <div className="slot-editor-dots">
        {slot.widgets.length > 1 && (
          <IndicatorBar
            titles={slot.widgets.map(({ title }) => title)}
            position={slot.position}
            label={texts.WIDGETS}
            track={track}
            onSelect={slot.showWidgetAt}
          />
        )}
      </div>
      <footer className="slot-editor-bar" data-item-id={`bottomBtnContainer${number}`}>
        <IconButton
          data-item-id={`trashBtn${number}`}
          src="trashcang.svg"
          label={`${texts.IDS_BTN_REMOVE_R}: ${slot.visibleWidget.title}`}
          onPress={onRemove}
        />
        <IconButton
          ref={button}
          data-item-id={`addBtn${number}`}
          src="add.svg"
          label={`${texts.ADD_WIDGET} (${number})`}
          onPress={onSelect}
        />
      </footer>
    </section>
  );
});

/**
 * Keeps the keyboard focus in a slot when its first widgets are added or its last one is removed, because
 * this replaces the focused button.
 */
function useSlotFocus(isEmpty: boolean, isDialogOpen: boolean) {
  const button = useRef<HTMLButtonElement>(null);
  const wasEmpty = useRef(isEmpty);
  useLayoutEffect(() => {
    if (isDialogOpen || isEmpty === wasEmpty.current) return;
    wasEmpty.current = isEmpty;
    // When the dialog closes, it may move the focus to an element around the slot. Move it on to the button.
    const isAround = document.activeElement?.contains(button.current);
    if (isFocusLost() || isAround) button.current?.focus();
  }, [isEmpty, isDialogOpen]);
  return button;
}
