import { observer } from "mobx-react-lite";
import { useEffect, useId, useState } from "react";
import { Select } from "../../controls/choices/Select.tsx";
import type { CreatedDialog } from "../../host/hostPage.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../../window/EditDialog.tsx";
import { FailureMessage } from "../../window/FailureMessage.tsx";
import {
  DEFAULT_PRECISION,
  GridPrecision,
  PRECISION_CHOICES,
  type PrecisionTarget,
} from "./GridPrecision.ts";
import "./grid-precision.css";

type Props = PrecisionTarget & {
  getParentContainer?: () => Pick<CreatedDialog, "close">;
  onChangeCallback?: ((precision: number) => void) | undefined;
  /** If false, there is only the field, without buttons. The form that contains it then saves the value. */
  showFooterToolbar?: boolean;
};

export function GridPrecisionDialog(props: Props) {
  const { getParentContainer, onChangeCallback, showFooterToolbar, ...target } = props;
  const texts = useEmbeddedTexts();
  const [state] = useState(() => new GridPrecision(target));
  const field = <PrecisionField state={state} onChange={onChangeCallback} />;
  if (showFooterToolbar === false) return <PrecisionInForm state={state}>{field}</PrecisionInForm>;
  return (
    <EditDialog
      exchange={state.exchange}
      className="precision-grid-dialog"
      classPrefix="precision-grid"
      title={texts.DECIMAL_PLACES}
      hasHeader={false}
      saveClassName="precision-btn submit-precision"
      cancelClassName="precision-btn cancel-precision"
      draft={undefined}
      onSave={state.save}
      onClose={() => getParentContainer?.().close()}
    >
      {field}
    </EditDialog>
  );
}

type FieldProps = { state: GridPrecision; onChange: Props["onChangeCallback"] };

const PrecisionField = observer(function PrecisionField({ state, onChange }: FieldProps) {
  const texts = useEmbeddedTexts();
  const id = useId();
  const options = PRECISION_CHOICES.map((value) => ({
    value,
    label: value === DEFAULT_PRECISION ? texts.IDS_BTN_DEFAULT_D : String(value),
  }));
  return (
    <div className="precision-grid-row">
      {/* The window has no title bar, so the user moves it by this label. */}
      <label htmlFor={id} className="drag-delegate">
        {`${texts.DECIMAL_PLACES}: `}
      </label>
      <Select
        id={id}
        width="300px"
        options={options}
        value={options.find(({ value }) => value === state.precision) ?? null}
        onSelectionChange={({ value }) => {
          state.setPrecision(value);
          onChange?.(value);
        }}
      />
    </div>
  );
});

type PrecisionInFormProps = { state: GridPrecision; children: React.ReactNode };

const PrecisionInForm = observer(function InOtherForm({ state, children }: PrecisionInFormProps) {
  const { exchange } = state;
  useEffect(() => exchange.open(), [exchange]);
  return (
    <>
      {children}
      <FailureMessage
        message={exchange.message}
        onRetry={exchange.canRetry ? exchange.load : undefined}
      />
    </>
  );
});
