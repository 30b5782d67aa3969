import { memo } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { useLongPress } from "../../../shared/ui/input/useLongPress.ts";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { type AlertNotification, formatTime } from "../notifications.ts";
import "./notification-item.css";

type Props = {
  notification: AlertNotification;
  isSelected: boolean;
  onTap: (notification: AlertNotification) => void;
  onLongPress: (notification: AlertNotification) => void;
};

/** The list may be long, so an item is only redrawn when it has changed. */
export const NotificationItem = memo(function NotificationItem(props: Props) {
  const { notification, isSelected, onTap, onLongPress } = props;
  const { subjectText, message, isRead } = notification;
  const holdListeners = useLongPress(() => onLongPress(notification));
  const texts = useTexts();
  return (
    <li>
      <button
        type="button"
        className={classNames(
          "alertListItem",
          !isRead && "notification-unread",
          isSelected && "orvane-selected",
        )}
        aria-pressed={isSelected || undefined}
        // With a mouse or keyboard, Shift replaces the long press.
        onClick={({ shiftKey }) => (shiftKey ? onLongPress : onTap)(notification)}
        {...holdListeners}
      >
        {!isRead && <span className="unseen">{texts.UNREAD}</span>}
        <span className="alertDash">{subjectText}</span>{" "}
        <span className="alertDate">{formatTime(notification)}</span>
        <span className="alertMessage">{message}</span>
      </button>
    </li>
  );
});
