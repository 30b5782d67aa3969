import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { saveFile } from "../../shared/ui/saveFile.ts";
import { Button } from "../controls/Button.tsx";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { DialogFrame, LeaveButton } from "../window/DialogFrame.tsx";
import { Diagnostics } from "./Diagnostics.ts";
import "./diagnostics.css";

const EXPORT_NAME = "tracesExport.csv";

type Props = { hostContainer: HostWindow };

export const DiagnosticsDialog = observer(function DiagnosticsDialog({ hostContainer }: Props) {
  const texts = useEmbeddedTexts();
  const [diagnostics] = useState(() => new Diagnostics());
  const { exchange } = diagnostics;
  useEffect(() => exchange.open(), [exchange]);
  return (
    <DialogFrame
      className="diagnostics-dialog-view"
      part="diagnostics-dialog"
      title={texts.DIAGNOSTICS}
      isLoading={exchange.isLoading}
      message={exchange.message}
      onRetry={exchange.canRetry ? exchange.load : undefined}
      onClose={() => hostContainer.onCalloutCancel()}
      footer={
        <>
          <span className="spacer" />
          <Button
            ui="blue"
            className="export-btn"
            text={texts.IDS_BTN_EXPORT_X}
            handler={() => saveFile(new File([diagnostics.csv], EXPORT_NAME, { type: "text/csv" }))}
          />
          <LeaveButton className="cancel-btn" text={texts.IDS_ST_CLOSE_C} />
        </>
      }
    >
      <table className="diagnostics-table">
        <thead>
          <tr>
            <th>{texts.TRACE_ID}</th>
            <th>{texts.TRACE_OPERATION_NAME}</th>
            <th>{texts.TRACE_DURATION}</th>
          </tr>
        </thead>
        <tbody>
          {diagnostics.traces.map((trace, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: one trace may have several rows.
            <TraceRow key={index} trace={trace} diagnostics={diagnostics} />
          ))}
        </tbody>
      </table>
    </DialogFrame>
  );
});

type RowProps = { trace: Diagnostics["traces"][number]; diagnostics: Diagnostics };

const TraceRow = observer(function TraceRow({ trace, diagnostics }: RowProps) {
  const texts = useEmbeddedTexts();
  const { traceId, operationName, duration } = trace;
  const isCopied = diagnostics.copiedId === traceId;
  return (
    <tr>
      <td aria-live="polite">
        {/* Always the same button, as it has the focus. */}
        <button
          type="button"
          className={isCopied ? "diagnostics-copied" : "diagnostics-trace"}
          onClick={() => diagnostics.copy(traceId)}
        >
          {isCopied ? texts.TRACE_COPIED : traceId}
        </button>
      </td>
      <td>{operationName}</td>
      <td>{duration}</td>
    </tr>
  );
});
