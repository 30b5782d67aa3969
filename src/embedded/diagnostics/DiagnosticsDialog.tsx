import { observer } from "mobx-react-lite";
import { Fragment, useRef, useState } from "react";
import { downloadFile } from "../../shared/ui/downloadFile.ts";
import { Button } from "../controls/Button.tsx";
import { useRowsInView } from "../controls/lists/useRowsInView.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { DialogFrame, LeaveButton } from "../window/DialogFrame.tsx";
import { Diagnostics } from "./Diagnostics.ts";
import "./diagnostics.css";

const EXPORT_NAME = "tracesExport.csv";
/** Used until the real heights have been measured. */
const ROW_PX = 25;
const ROOM_PX = 600;

type Props = { hostContainer: HostWindow };

export const DiagnosticsDialog = observer(function DiagnosticsDialog({ hostContainer }: Props) {
  const texts = useEmbeddedTexts();
  const [diagnostics] = useState(() => new Diagnostics());
  return (
    <DialogFrame
      className="diagnostics-dialog-view"
      part="diagnostics-dialog"
      title={texts.DIAGNOSTICS}
      exchange={diagnostics.exchange}
      onClose={() => hostContainer.onCalloutCancel()}
      footer={
        <>
          <span className="spacer" />
          <Button
            ui="blue"
            className="export-btn"
            text={texts.IDS_BTN_EXPORT_X}
            handler={() =>
              downloadFile(new File([diagnostics.csv], EXPORT_NAME, { type: "text/csv" }))
            }
          />
          <LeaveButton className="cancel-btn" text={texts.IDS_ST_CLOSE_C} />
        </>
      }
    >
      <TraceTable diagnostics={diagnostics} />
      <span className="unseen" role="status">
        {diagnostics.copiedId && <span key={diagnostics.copiedId}>{texts.TRACE_COPIED}</span>}
      </span>
    </DialogFrame>
  );
});

type TableProps = { diagnostics: Diagnostics };

const TraceTable = observer(function TraceTable({ diagnostics }: TableProps) {
  const texts = useEmbeddedTexts();
  const table = useRef<HTMLTableElement>(null);
  const [current, setCurrent] = useState(-1);
  const { traces } = diagnostics;
  const { rows, gapBelowPx, measured } = useRowsInView({
    count: traces.length,
    heightPx: ROW_PX,
    current,
    getScroller: () => table.current?.closest("form") ?? null,
    roomPx: ROOM_PX,
  });
  return (
    <table ref={table} className="diagnostics-table" aria-rowcount={traces.length + 1}>
      <thead>
        <tr>
          <th>{texts.TRACE_ID}</th>
          <th>{texts.TRACE_OPERATION_NAME}</th>
          <th>{texts.TRACE_DURATION}</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(({ index, gapPx }) => (
          <Fragment key={index}>
            {gapPx > 0 && <tr style={{ blockSize: gapPx }} />}
            <tr
              ref={measured}
              data-index={index}
              aria-rowindex={index + 2}
              onFocus={() => setCurrent(index)}
            >
              <TraceCells trace={traces[index]} diagnostics={diagnostics} />
            </tr>
          </Fragment>
        ))}
        {gapBelowPx > 0 && <tr style={{ blockSize: gapBelowPx }} />}
      </tbody>
    </table>
  );
});

type CellProps = { trace: Diagnostics["traces"][number] | undefined; diagnostics: Diagnostics };

const TraceCells = observer(function TraceCells({ trace, diagnostics }: CellProps) {
  const texts = useEmbeddedTexts();
  if (!trace) return null;
  const { traceId, operationName, duration } = trace;
  const isCopied = diagnostics.copiedId === traceId;
  return (
    <>
      <td>
        {/* Don't replace this button after copying, because it would lose the focus. */}
        <button
          type="button"
          className={isCopied ? "diagnostics-copied" : "diagnostics-trace"}
          aria-label={traceId}
          onClick={() => diagnostics.copy(traceId)}
        >
          {isCopied ? texts.TRACE_COPIED : traceId}
        </button>
      </td>
      <td>{operationName}</td>
      <td>{duration}</td>
    </>
  );
});
