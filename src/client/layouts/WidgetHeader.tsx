import { observer } from "mobx-react-lite";
import { useRef } from "react";
import { focusElement } from "../../shared/ui/focus.ts";
import { Icon, IconButton } from "../../shared/ui/Icon.tsx";
import { WidgetCard } from "../interaction/widget/WidgetCard.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Layout } from "./Layout.ts";
import type { LayoutHost } from "./LayoutHost.ts";
import "./widget-header.css";

type Props = { widget: Widget; layout: Layout; host: LayoutHost; number: number };

/**
 * Shows the title of a widget. A tap anywhere in the header opens the widget's card, unless it hits another
 * button.
 */
export const WidgetHeader = observer(function WidgetHeader(props: Props) {
  const { widget, layout, host, number } = props;
  const { events, interaction, texts } = host;
  const menu = useRef<HTMLButtonElement>(null);
  // Screen readers would stop at an empty heading without saying anything.
  const Title = widget.title ? "h2" : "span";
  return (
    <header className="orvane-widget-buttons" data-item-id={`btnsContainer${number}`}>
      <Title className="widget-title" data-item-id="widgetName">
        {widget.title}
      </Title>
      {interaction.alert?.widgetId === widget.id && (
        <span className="widget-alert-icon" data-item-id="widgetAlertIcon">
          <Icon src="bellg.svg" />
        </span>
      )}
      {layout.canMaximize && layout.pageFillingWidgets.includes(widget) && (
        <IconButton
          className="restore-icon"
          data-item-id="restore"
          src="ming.svg"
          label={texts.IDS_BTN_RESTORE_R}
          onPress={({ currentTarget }) => {
            // The restore button will disappear, so move the focus to the menu button, with an outline if
            // there was one.
            const hasOutline = currentTarget.matches(":focus-visible");
            if (menu.current) focusElement(menu.current, { hasOutline, preventScroll: true });
            layout.restoreNormalSize();
          }}
        />
      )}
      <IconButton
        ref={menu}
        className="widget-menu-icon"
        data-item-id="widgetMenuIcon"
        src="dots.svg"
        label={[widget.title, texts.IDS_BTN_SHOW_DETAILS_D].filter(Boolean).join(": ")}
        aria-haspopup="dialog"
        aria-expanded={interaction.findOpenCard(WidgetCard)?.widget === widget}
        onPress={({ currentTarget }) =>
          events.fireEvent("widgettap", widget, currentTarget.closest("header") ?? currentTarget)
        }
      />
    </header>
  );
});
