import { observer } from "mobx-react-lite";
import { useId, useLayoutEffect, useRef } from "react";
import { format } from "../../shared/text/texts.ts";
import { classNames } from "../../shared/ui/classNames.ts";
import { Button } from "../controls/Button.tsx";
import { Select } from "../controls/choices/Select.tsx";
import { toOptions } from "../controls/choices/toOptions.ts";
import { IconButton } from "../controls/IconButton.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { AmountBox } from "./AmountBox.tsx";
import { formatStoredAmount } from "./criteria/amounts.ts";
import { figureCodec, type MeasureFigure } from "./criteria/codecs.ts";
import { findRuleError, hasRangeOperator, type Rule, withOperator } from "./criteria/Formula.ts";
import type { DynamicFilter, RuleRow } from "./DynamicFilter.ts";
import { Field } from "./Field.tsx";
import { findOptionOrFirst, listOperators, PARAMETERS } from "./selectOptions.ts";

/** Edits the rules of a filter, and whether all of them must be true. */
export const CriteriaBuilder = observer(function CriteriaBuilder({
  filter,
}: {
  filter: DynamicFilter;
}) {
  const texts = useEmbeddedTexts();
  const builder = useRef<HTMLDivElement>(null);
  const count = filter.rows.length;
  /** The position of the rule to focus after a rule has been added or deleted. */
  const indexToFocus = useRef<number>(undefined);
  // Focuses the rule and scrolls to it, because a new rule may be below the visible part of the window.
  useLayoutEffect(() => {
    if (indexToFocus.current === undefined) return;
    const rules = builder.current?.querySelectorAll(".cb-measure-criteria");
    const rule = rules?.[Math.min(indexToFocus.current, count - 1)];
    indexToFocus.current = undefined;
    rule?.querySelector("input")?.focus({ preventScroll: true });
    rule?.scrollIntoView({ block: "nearest" });
  }, [count]);
  const add = () => {
    indexToFocus.current = count;
    filter.addRule();
  };
  const deleteRule = (row: RuleRow) => {
    indexToFocus.current = filter.rows.indexOf(row);
    filter.deleteRule(row);
  };
  const joinOptions = [
    [true, texts.IDS_ST_MULTI_EXCP_OPERATOR_AND],
    [false, texts.IDS_ST_MULTI_EXCP_OPERATOR_OR],
  ] as const;
  return (
    <div ref={builder} className="cb-criteria-builder">
      <div className="cb-criteria-toolbar">
        <div className="cb-joint">
          {joinOptions.map(([isAnd, text]) => (
            <button
              key={text}
              type="button"
              className={isAnd === filter.isAnd ? "active" : "disabled"}
              aria-pressed={isAnd === filter.isAnd}
              onClick={() => filter.setAllRulesRequired(isAnd)}
            >
              {text}
            </button>
          ))}
        </div>
        <Button
          ui="green"
          className={classNames("cb-btn", "cb-btn-add", filter.isCubeInvalid && "disabled")}
          text={texts.ADD_RULE}
          disabled={
            filter.isCubeInvalid || !filter.exchange.isReady || filter.measures.length === 0
          }
          isRepeatable
          handler={add}
        />
      </div>
      {filter.rows.map((row, index) => (
        <MeasureCriteria
          key={row.id}
          filter={filter}
          row={row}
          position={index + 1}
          onDelete={() => deleteRule(row)}
        />
      ))}
    </div>
  );
});

type RowProps = { filter: DynamicFilter; row: RuleRow; position: number; onDelete: () => void };

const MeasureCriteria = observer(function MeasureCriteria(props: RowProps) {
  const { filter, row, position, onDelete } = props;
  const texts = useEmbeddedTexts();
  const { rule } = row;
  const { tested } = rule;
  const isMeasureInvalid = !filter.isCubeInvalid && filter.isMeasureUnavailable(rule);
  const error = findRuleError(rule);
  const errorMessageId = useId();
  const canDelete = filter.rows.length > 1;
  const parameters = toOptions(texts, PARAMETERS);
  const describeFigure = (figure: MeasureFigure) =>
    `${filter.findMeasure(figure).label} (${findOptionOrFirst(parameters, figure.parameter)?.label})`;
  const operators = listOperators(texts);
  const change = (changed: Partial<Rule>) =>
    filter.changeRule(row, (current) => ({ ...current, ...changed }));
  return (
    <fieldset className="cb-measure-criteria" aria-label={String(position)}>
      <div className={classNames("cb-btn-delete", !canDelete && "hidden")}>
        <IconButton
          src="trashcang.svg"
          label={texts.DELETE}
          isDestructive
          disabled={!canDelete}
          onPress={onDelete}
        />
      </div>
      <Field
        label={texts.MEASURE}
        className={filter.isCubeInvalid ? "fix-vertical-alignment" : undefined}
      >
        <Select
          label={texts.MEASURE}
          width="130px"
          options={filter.availableMeasures}
          value={filter.findMeasure(tested)}
          isInvalid={isMeasureInvalid}
          className={isMeasureInvalid ? "cb-measure-invalid" : undefined}
          onSelectionChange={({ value: id, label }) => change({ tested: { ...tested, id, label } })}
        />
      </Field>
      <Field label={texts.IDS_COMBO_DATA_TYPE_D}>
        <Select
          label={texts.IDS_COMBO_DATA_TYPE_D}
          width="100px"
          options={parameters}
          value={findOptionOrFirst(parameters, tested.parameter)}
          onSelectionChange={({ value: parameter }) => change({ tested: { ...tested, parameter } })}
        />
      </Field>
      <Field label={texts.OPERATOR}>
        <Select
          label={texts.OPERATOR}
          width="100px"
          options={operators}
          value={findOptionOrFirst(operators, rule.operator)}
          onSelectionChange={({ value }) =>
            filter.changeRule(row, (current) => withOperator(current, value))
          }
        />
      </Field>
      <ValueFields
        rule={rule}
        comparedFigure={
          typeof rule.value === "string" ? "" : describeFigure(figureCodec.read(rule.value.node))
        }
        errorMessageId={errorMessageId}
        onChange={change}
      />
      {error && (
        <p id={errorMessageId} className="cb-error-message">
          {format(texts[error], formatStoredAmount("12345.6"))}
        </p>
      )}
      {isMeasureInvalid && (
        <p className="cb-error-message">
          {texts.MEASURE_NOT_IN_CUBE} ({filter.key?.label ?? texts.IDS_ST_KEY_LIST_NONE})
        </p>
      )}
    </fieldset>
  );
});

type ValuesProps = {
  rule: Rule;
  comparedFigure: string;
  errorMessageId: string;
  onChange: (changed: Partial<Rule>) => void;
};

function ValueFields({ rule, comparedFigure, errorMessageId, onChange }: ValuesProps) {
  const texts = useEmbeddedTexts();
  const { value, min, max } = rule;
  if (hasRangeOperator(rule)) {
    return (
      <>
        <Field label={texts.MIN_SHORT}>
          <AmountBox
            label={texts.MIN_SHORT}
            value={min}
            errorMessageId={errorMessageId}
            onChange={(text) => onChange({ min: text })}
          />
        </Field>
        <Field label={texts.MAX_SHORT}>
          <AmountBox
            label={texts.MAX_SHORT}
            value={max}
            errorMessageId={errorMessageId}
            onChange={(text) => onChange({ max: text })}
          />
        </Field>
      </>
    );
  }
  return (
    <Field label={texts.VALUE}>
      {typeof value === "string" ? (
        <AmountBox
          label={texts.VALUE}
          value={value}
          errorMessageId={errorMessageId}
          onChange={(text) => onChange({ value: text })}
        />
      ) : (
        <output className="cb-compared">{comparedFigure}</output>
      )}
    </Field>
  );
}
