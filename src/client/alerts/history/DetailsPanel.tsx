import { formatDate } from "../../../shared/text/dateFormats.ts";
import { FloatingLayer } from "../../../shared/ui/floating/FloatingLayer.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { Figure, Figures } from "../../../shared/ui/panel/Figures.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { AlertJob } from "./AlertJob.ts";
import "./details-panel.css";

type Props = { job: AlertJob; onClose: () => void };

const formatDateTime = (date: Date | undefined) => (date ? formatDate(date, "F d, Y g:i A") : "");

export function DetailsPanel({ job, onClose }: Props) {
  const texts = useTexts();
  const title = texts.IDS_BTN_SHOW_DETAILS_D;
  return (
    <FloatingLayer
      label={title}
      itemId="notificationDetailsPanel"
      className="notification-details-panel"
      onClose={onClose}
    >
      <SimpleHeader title={title} />
      <div className="notification-details-body" data-item-id="notificationDetailsBody">
        <Figures>
          <Figure label={texts.ALERT_NAME} value={job.jobName} />
          <Figure label={texts.ALERT_CREATED_BY} value={job.createdByName} />
          <Figure label={texts.ALERT_CREATED_ON} value={formatDateTime(job.createdOn)} />
          <Figure label={texts.ALERT_MODIFIED_BY} value={job.modifiedByName} />
          <Figure label={texts.ALERT_MODIFIED_ON} value={formatDateTime(job.modifiedOn)} />
        </Figures>
      </div>
    </FloatingLayer>
  );
}
