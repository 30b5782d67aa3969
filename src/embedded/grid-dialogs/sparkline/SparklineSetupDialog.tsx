import { observer } from "mobx-react-lite";
import { type ReactNode, useId, useState } from "react";
import { Button } from "../../controls/Button.tsx";
import { Select } from "../../controls/choices/Select.tsx";
import { TextBox } from "../../controls/fields/TextBox.tsx";
import type { HostRecord } from "../../host/HostApi.ts";
import { getWidgetId } from "../../host/widgets.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../../window/EditDialog.tsx";
import { SparklineSetup } from "./SparklineSetup.ts";
import { ANALYSIS_TYPE, RESOLUTION, SERIES_TYPES } from "./sparklineOptions.ts";
import "./sparkline-setup.css";

const SERIES_NAMES = {
  area: "SPARKLINE_AREA",
  bar: "SPARKLINE_BAR",
  column: "SPARKLINE_COLUMN",
  line: "SPARKLINE_LINE",
} as const;

type Props = {
  widgetRecord: HostRecord;
  dataIndex: string;
  dashboardSid: string;
  sparkLineOptions?: object | undefined;
  onClose: () => void;
};

/**
 * A dialog for the options of a sparkline column, which shows the trend of a measure as a small chart in each
 * row.
 */
export const SparklineSetupDialog = observer(function SparklineSetupDialog(props: Props) {
  const texts = useEmbeddedTexts();
  const { widgetRecord, dataIndex, dashboardSid, sparkLineOptions, onClose } = props;
  const [state] = useState(() => {
    return new SparklineSetup(
      { widgetId: getWidgetId(widgetRecord), dashboardSid, dataIndex },
      sparkLineOptions,
    );
  });
  const { options, changeOptions } = state;
  const analysisTypes = [
    { value: ANALYSIS_TYPE.timeSeries, label: texts.SPARKLINE_TIME_SERIES },
    { value: ANALYSIS_TYPE.groupBy, label: texts.SPARKLINE_GROUP_BY },
  ];
  return (
    <EditDialog
      exchange={state.exchange}
      className="sparkline-setup-view"
      classPrefix="sparkline-setup"
      title={texts.SPARKLINE_SETUP}
      canSave={state.isAxisRangeValid}
      draft={options}
      onSave={state.save}
      onClose={onClose}
    >
      <Field label={texts.SPARKLINE_ANALYSIS_TYPE}>
        {(id) => (
          <Select
            id={id}
            options={analysisTypes}
            value={analysisTypes.find(({ value }) => value === options.analysisType) ?? null}
            onSelectionChange={({ value }) => changeOptions({ analysisType: value })}
          />
        )}
      </Field>
      <fieldset className="sparkline-setup-series" aria-label={texts.SPARKLINE_TYPE}>
        {SERIES_TYPES.map((type) => (
          <Button
            key={type}
            ui="segmented-button-gray"
            text={texts[SERIES_NAMES[type]]}
            isPressed={type === options.sparklineSeriesType}
            handler={() => changeOptions({ sparklineSeriesType: type })}
          />
        ))}
      </fieldset>
      <ColorField
        label={texts.SPARKLINE_STROKE_COLOR}
        value={options.strokeColor}
        onChange={(strokeColor) => changeOptions({ strokeColor })}
      />
      <ColorField
        label={texts.SPARKLINE_FILL_COLOR}
        value={options.fillColor}
        onChange={(fillColor) => changeOptions({ fillColor })}
      />
      <TextField
        label={texts.SPARKLINE_STROKE_WIDTH}
        value={options.strokeWidth}
        onChange={(strokeWidth) => changeOptions({ strokeWidth })}
      />
      <TextField
        label={texts.SPARKLINE_VALUE_AXIS_DOMAIN}
        value={state.axisRangeText}
        isInvalid={!state.isAxisRangeValid}
        onChange={state.setAxisRange}
      />
      {!state.isAxisRangeValid && (
        <p className="sparkline-setup-mistake" role="alert">
          {texts.SPARKLINE_DOMAIN_INVALID}
        </p>
      )}
      <LabelFields state={state} />
      <PointFields state={state} />
    </EditDialog>
  );
});

type PartProps = { state: SparklineSetup };

const LabelFields = observer(function LabelFields({ state }: PartProps) {
  const texts = useEmbeddedTexts();
  const { color, labelFormatter, placement } = state.options.labelOptions;
  return (
    <fieldset className="sparkline-setup-labels">
      <legend>{texts.SPARKLINE_LABEL_OPTIONS}</legend>
      <ColorField
        label={texts.SPARKLINE_LABEL_COLOR}
        value={color}
        onChange={(text) => state.changeLabelOptions({ color: text })}
      />
      <TextField
        label={texts.SPARKLINE_LABEL_FORMATTER}
        value={labelFormatter}
        onChange={(text) => state.changeLabelOptions({ labelFormatter: text })}
      />
      <TextField
        label={texts.SPARKLINE_LABEL_PLACEMENT}
        value={placement}
        onChange={(text) => state.changeLabelOptions({ placement: text })}
      />
    </fieldset>
  );
});

/** The fields for the points of the chart, such as one point for each day or week. */
const PointFields = observer(function PointFields({ state }: PartProps) {
  const texts = useEmbeddedTexts();
  const { resolution, periodTableId = 0 } = state.options;
  if (!state.isTimeSeries) {
    return <p className="sparkline-setup-group-by">{texts.SPARKLINE_GROUP_BY}</p>;
  }
  const resolutions = [
    { value: RESOLUTION.automatic, label: texts.SPARKLINE_AUTOMATIC },
    { value: RESOLUTION.daily, label: texts.SPARKLINE_DAILY },
    { value: RESOLUTION.weekly, label: texts.SPARKLINE_WEEKLY },
    { value: RESOLUTION.monthly, label: texts.SPARKLINE_MONTHLY },
    { value: RESOLUTION.period, label: texts.SPARKLINE_PERIOD },
  ];
  return (
    <>
      <Field label={texts.SPARKLINE_RESOLUTION}>
        {(id) => (
          <Select
            id={id}
            options={resolutions}
            value={resolutions.find(({ value }) => value === resolution) ?? null}
            onSelectionChange={({ value }) => state.changeOptions({ resolution: value })}
          />
        )}
      </Field>
      {state.needsPeriodTable && (
        <TextField
          label={texts.SPARKLINE_PERIOD_TABLE_ID}
          // With `type="number"`, the mouse wheel would change the value.
          inputMode="numeric"
          value={String(periodTableId)}
          onChange={state.setPeriodTableId}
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
  inputMode?: "numeric";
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
