import { memo, useRef, useState } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { LongPress } from "../../../shared/ui/LongPress.ts";
import { type AlertNotification, timeOf } from "../notifications.ts";
import "./notification-item.css";

type Props = {
  notification: AlertNotification;
  isSelected: boolean;
  onTap: (notification: AlertNotification) => void;
  onHold: (notification: AlertNotification) => void;
};

/** One notification of a list that may be long: it is drawn anew only when it has changed. */
export const NotificationItem = memo(function NotificationItem(props: Props) {
  const { notification, isSelected, onTap, onHold } = props;
  const { subjectText, message, isRead } = notification;
  const [press] = useState(() => new LongPress());
  const isHeld = useRef(false);
  const release = () => {
    isHeld.current = false;
  };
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
        // Without a finger, Shift takes the place of the long press.
        onClick={({ shiftKey }) => (shiftKey ? onHold : onTap)(notification)}
        onPointerDown={(event) => {
          release();
          press.start(event, () => {
            isHeld.current = true;
            onHold(notification);
            return true;
          });
        }}
        onPointerMove={press.move}
        onPointerUp={(event) => {
          press.end(event);
          release();
        }}
        onPointerCancel={press.cancel}
        onContextMenu={(event) => {
          event.preventDefault();
          press.cancel();
          // The same for a mouse and a keyboard. During a long press the system asks, too.
          if (!isHeld.current) onHold(notification);
        }}
      >
        <span className="alertDash">{subjectText}</span>{" "}
        <span className="alertDate">{timeOf(notification)}</span>
        <span className="alertMessage">{message}</span>
      </button>
    </li>
  );
});
