import { observer } from "mobx-react-lite";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import type { WidgetAlert } from "./WidgetAlert.ts";
import "./alert-note.css";

export const AlertNote = observer(function AlertNote({ alert }: { alert: WidgetAlert }) {
  const { jobName, subject, message, criteria } = alert;
  return (
    <div className="widget-alert-info" data-item-id="widgetAlert">
      <Icon src="bellg.svg" className="bell" />
      <div className="widget-alert-texts">
        <strong className="job-name">{jobName}</strong>
        <span className="job-subject">{subject}</span>
        <span className="job-message">{message}</span>
        <span className="job-criteria" role="status">
          <Markup text={criteria} />
        </span>
      </div>
    </div>
  );
});
