import { observer } from "mobx-react-lite";
import { type ReactNode, useId, useState } from "react";
import { Button } from "../../controls/Button.tsx";
import { Select } from "../../controls/choices/Select.tsx";
import { TextBox } from "../../controls/fields/TextBox.tsx";
import type { HostRecord } from "../../host/HostApi.ts";
import { idOf } from "../../host/widgets.ts";
import { EditDialog } from "../../window/EditDialog.tsx";
import { SparklineSetup } from "./SparklineSetup.ts";
import { ANALYSIS, RESOLUTION, SERIES_TYPES } from "./sparklineOptions.ts";
import "./sparkline-setup.css";

const ANALYSIS_TYPES = [
  { value: ANALYSIS.timeSeries, label: "Time Series" },
  { value: ANALYSIS.groupBy, label: "Group By" },
];

const RESOLUTIONS = [
  { value: RESOLUTION.automatic, label: "Automatic" },
  { value: RESOLUTION.daily, label: "Daily" },
  { value: RESOLUTION.weekly, label: "Weekly" },
  { value: RESOLUTION.monthly, label: "Monthly" },
  { value: RESOLUTION.period, label: "Period" },
];

const SERIES_NAMES = { area: "Area", bar: "Bar", column: "Column", line: "Line" };

type Props = {
  widgetRecord: HostRecord;
  dataIndex: string;
  dashboardSid: string;
  sparkLineOptions?: object;
  onClose: () => void;
};

/** How a measure is drawn as a small trend in each row. */
export const SparklineSetupDialog = observer(function SparklineSetupDialog(props: Props) {
  const { widgetRecord, dataIndex, dashboardSid, sparkLineOptions, onClose } = props;
  const [state] = useState(() => {
    return new SparklineSetup(
      { widgetId: idOf(widgetRecord), dashboardSid, dataIndex },
      sparkLineOptions,
    );
  });
  const { options, change } = state;
  return (
    <EditDialog
      exchange={state.exchange}
      className="sparkline-setup-view"
      part="sparkline-setup"
      title="Sparkline Setup"
      canSave={state.isDomainValid}
      onSave={state.save}
      onClose={onClose}
    >
      <Field label="Analysis Type">
        {(id) => (
          <Select
            id={id}
            options={ANALYSIS_TYPES}
            value={ANALYSIS_TYPES.find(({ value }) => value === options.analysisType) ?? null}
            onSelectionChange={({ value }) => change({ analysisType: value })}
          />
        )}
      </Field>
      <fieldset className="sparkline-setup-series" aria-label="Type">
        {SERIES_TYPES.map((type) => (
          <Button
            key={type}
            ui="segmented-button-gray"
            text={SERIES_NAMES[type]}
            isPressed={type === options.sparklineSeriesType}
            handler={() => change({ sparklineSeriesType: type })}
          />
        ))}
      </fieldset>
      <ColorField
        label="Stroke Color"
        value={options.strokeColor}
        onChange={(strokeColor) => change({ strokeColor })}
      />
      <ColorField
        label="Fill Color"
        value={options.fillColor}
        onChange={(fillColor) => change({ fillColor })}
      />
      <TextField
        label="Stroke Width"
        value={options.strokeWidth}
        onChange={(strokeWidth) => change({ strokeWidth })}
      />
      <TextField
        label="Value Axis Domain"
        value={state.domainText}
        isInvalid={!state.isDomainValid}
        onChange={state.changeDomain}
      />
      {!state.isDomainValid && (
        <p className="sparkline-setup-mistake" role="alert">
          Two numbers are needed, such as 0,100.
        </p>
      )}
      <LabelFields state={state} />
      <PointFields state={state} />
    </EditDialog>
  );
});

type PartProps = { state: SparklineSetup };

const LabelFields = observer(function LabelFields({ state }: PartProps) {
  const { color, labelFormatter, placement } = state.options.labelOptions;
  return (
    <fieldset className="sparkline-setup-labels">
      <legend>Label Options</legend>
      <ColorField
        label="Color"
        value={color}
        onChange={(text) => state.changeLabels({ color: text })}
      />
      <TextField
        label="Formatter"
        value={labelFormatter}
        onChange={(text) => state.changeLabels({ labelFormatter: text })}
      />
      <TextField
        label="Placement"
        value={placement}
        onChange={(text) => state.changeLabels({ placement: text })}
      />
    </fieldset>
  );
});

/** What the points of the trend are. */
const PointFields = observer(function PointFields({ state }: PartProps) {
  const { resolution, periodTableId = 0 } = state.options;
  if (!state.isTimeSeries) return <p className="sparkline-setup-group-by">Group By</p>;
  return (
    <>
      <Field label="Resolution">
        {(id) => (
          <Select
            id={id}
            options={RESOLUTIONS}
            value={RESOLUTIONS.find(({ value }) => value === resolution) ?? null}
            onSelectionChange={({ value }) => state.change({ resolution: value })}
          />
        )}
      </Field>
      {state.hasPeriodTable && (
        <TextField
          label="Period Table ID"
          type="number"
          value={String(periodTableId)}
          onChange={(text) => state.change({ periodTableId: Number.parseInt(text, 10) || 0 })}
        />
      )}
    </>
  );
});

function Field({ label, children }: { label: string; children: (id: string) => ReactNode }) {
  const id = useId();
  return (
    <div className="sparkline-setup-field">
      <label htmlFor={id}>{label}</label>
      {children(id)}
    </div>
  );
}

type TextFieldProps = {
  label: string;
  value: string;
  type?: "text" | "number";
  isInvalid?: boolean;
  onChange: (text: string) => void;
};

function TextField({ label, ...others }: TextFieldProps) {
  return <Field label={label}>{(id) => <TextBox id={id} {...others} />}</Field>;
}

function ColorField({ label, value, onChange }: TextFieldProps) {
  return (
    <Field label={label}>
      {(id) => (
        <input
          id={id}
          type="color"
          value={value}
          onChange={({ target }) => onChange(target.value)}
        />
      )}
    </Field>
  );
}
