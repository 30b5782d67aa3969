import { observer } from "mobx-react-lite";
import { Fragment, useRef, useState } from "react";
import { downloadFile } from "../../shared/ui/downloadFile.ts";
import { Button } from "../controls/Button.tsx";
import { useRowsInView } from "../controls/lists/useRowsInView.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { CancelButton, DialogFrame } from "../window/DialogFrame.tsx";
import { Diagnostics } from "./Diagnostics.ts";
import "./diagnostics.css";

const EXPORT_FILE_NAME = "tracesExport.csv";
/** Used until the real heights have been measured. */
const ESTIMATED_ROW_PX = 25;
const ESTIMATED_DIALOG_PX = 600;

type Props = { hostContainer: HostWindow };

export const DiagnosticsDialog = observer(function DiagnosticsDialog({ hostContainer }: Props) {
  const texts = useEmbeddedTexts();
  const [diagnostics] = useState(() => new Diagnostics());
  return (
    <DialogFrame
      className="diagnostics-dialog-view"
      classPrefix="diagnostics-dialog"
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
              downloadFile(
                new File([diagnostics.tracesAsCsv], EXPORT_FILE_NAME, { type: "text/csv" }),
              )
            }
          />
          <CancelButton className="cancel-btn" text={texts.IDS_ST_CLOSE_C} />
        </>
      }
    >
      <TraceTable diagnostics={diagnostics} />
      <span className="unseen" role="status">
        {diagnostics.copiedTraceId && (
          <span key={diagnostics.copiedTraceId}>{texts.TRACE_COPIED}</span>
        )}
      </span>
    </DialogFrame>
  );
});

type TableProps = { diagnostics: Diagnostics };

const TraceTable = observer(function TraceTable({ diagnostics }: TableProps) {
  const texts = useEmbeddedTexts();
  const table = useRef<HTMLTableElement>(null);
  const [focusedIndex, setFocusedIndex] = useState(-1);
  const { traces } = diagnostics;
  const { rows, gapBelowPx, measured } = useRowsInView({
    count: traces.length,
    estimatedRowPx: ESTIMATED_ROW_PX,
    focusedIndex,
    getScroller: () => table.current?.closest("form") ?? null,
    estimatedListPx: ESTIMATED_DIALOG_PX,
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
              onFocus={() => setFocusedIndex(index)}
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
  const isCopied = diagnostics.copiedTraceId === traceId;
  return (
    <>
      <td>
        {/* Don't replace this button after copying, because it would lose the focus. */}
        <button
          type="button"
          className={isCopied ? "diagnostics-copied" : "diagnostics-trace"}
          aria-label={traceId}
          onClick={() => diagnostics.copyTraceId(traceId)}
        >
          {isCopied ? texts.TRACE_COPIED : traceId}
        </button>
      </td>
      <td>{operationName}</td>
      <td>{duration}</td>
    </>
  );
});
