import { afterEach, expect, test } from "vitest";
import { findNumberError, formatTypedAmount } from "./amounts.ts";
import { createDefaultRule, Formula, findRuleError, withOperator } from "./Formula.ts";

afterEach(() => {
  globalThis.RESOURCES = undefined;
});

const sales = { nodeType: "variable", id: "{{<:Sales:><:17:><:this:><:this:>}}" };
const plan = { nodeType: "variable", id: '{{<:Plan "A & B" <b>:><:2:><:last:><:last:>}}' };
const over = (value: unknown) => ({
  nodeType: "greaterThan",
  left: sales,
  right: { nodeType: "number", value },
});

test.each([
  ["in the present format", { nodeType: "Or", operands: [over("1,000"), over("2")] }],
  [
    "with another spelling and other number formats",
    { nodeType: "or", operands: [over(2500000), over("1,234.5,678")] },
  ],
  [
    "with a comparison of two measures",
    { nodeType: "And", operands: [{ nodeType: "lessThan", left: sales, right: plan }] },
  ],
  [
    "with a range without a minimum",
    {
      nodeType: "And",
      operands: [{ nodeType: "between", operand: plan, min: {}, max: over(3).right }],
    },
  ],
  [
    "with a rule that can't be read",
    { nodeType: "And", operands: [{ nodeType: "x", left: { id: "{{<:a:>}}" } }] },
  ],
])("an unchanged formula is stored exactly as before: %s", (_, stored) => {
  const formula = new Formula(stored);
  expect(formula.toStoredFormula(formula.isAnd, formula.rules)).toEqual(stored);
});

test("a changed rule is stored in the present format, and the other rules stay as they were", () => {
  const { isAnd, rules, write } = readAll({
    nodeType: "or",
    operands: [over(2500000), { nodeType: "lessThan", left: plan, right: sales }],
  });
  expect([isAnd, rules[0]?.value]).toEqual([false, "2,500,000"]);
  const [first = createDefaultRule("", ""), second = first] = rules;
  const changed = { ...second, operator: "equal" };
  expect(write(true, [first, changed])).toEqual({
    nodeType: "And",
    operands: [over(2500000), { nodeType: "equal", left: plan, right: sales }],
  });
});

function readAll(stored: unknown) {
  const formula = new Formula(stored);
  return {
    isAnd: formula.isAnd,
    rules: formula.rules,
    write: formula.toStoredFormula.bind(formula),
  };
}

test("a separator in the name of a measure is removed from the formula", () => {
  const written = new Formula().toStoredFormula(true, [createDefaultRule("17", "Net:><:Sales")]);
  expect(new Formula(written).rules).toEqual([createDefaultRule("17", "Net Sales")]);
});

test("typed numbers stay when a single value becomes a range, and the reverse", () => {
  const rule = { ...createDefaultRule("17", "Sales"), value: "1,500", max: "" };
  const range = withOperator(rule, "between");
  expect([range.min, range.max]).toEqual(["1,500", "1"]);
  expect(withOperator({ ...range, min: "7" }, "lessThan").value).toBe("7");
  const compared = { ...rule, value: { node: plan } };
  expect(withOperator(withOperator(compared, "between"), "greaterThan")).toMatchObject({
    value: compared.value,
  });
});

test.each([
  ["12345", "12,345"],
  ["1234.5678", "1,234.5678"],
  ["-2500", "-2,500"],
  ["-250000", "-250,000"],
  [" 12,345 ", "12,345"],
])("%s is formatted as %s", (text, shown) => {
  expect(formatTypedAmount(text)).toBe(shown);
  expect(formatTypedAmount(shown)).toBe(shown);
});

test.each([
  ["37,5", "37,50"],
  ["1.234,56", "1.234,567"],
  ["1,2345", "1,23456"],
  ["1.234.567", "1.234.5678"],
  ["1.234.567,8", "1.234.567,89"],
])("a number with unusual separators stays as typed, and is invalid: %s", (text, next) => {
  expect([formatTypedAmount(text), findNumberError(text)]).toEqual([text, "NUMBER_UNCLEAR"]);
  expect(formatTypedAmount(next, text, next.at(-1))).toBe(next);
});

test.each(["", "-", "."])("%j counts as a missing value", (value) => {
  const rule = createDefaultRule("17", "Sales");
  expect(findRuleError({ ...rule, value })).toBe("NUMBER_MISSING");
  expect(findRuleError({ ...rule, operator: "between", max: value })).toBe("NUMBER_MISSING");
});

/** Types a text key by key. Returns the value that is stored then, or the text key of the error message. */
function type(text: string) {
  let shown = "";
  for (const key of text) shown = formatTypedAmount(shown + key, shown, key) ?? shown;
  const rule = { ...createDefaultRule("17", "Sales"), value: shown };
  const mistake = findRuleError(rule);
  const { operands } = new Formula().toStoredFormula(true, [rule]) as {
    operands: ReturnType<typeof over>[];
  };
  return mistake ?? operands[0]?.right.value;
}

test.each([
  ["0.125", "0.125", "NUMBER_UNCLEAR"],
  ["0500", "500", "500"],
  ["0,500", "NUMBER_UNCLEAR", "0.500"],
  ["1.5", "1.5", "NUMBER_UNCLEAR"],
  ["0,5", "NUMBER_UNCLEAR", "0.5"],
  [",5", "NUMBER_UNCLEAR", "0.5"],
  ["-.5", "-0.5", "NUMBER_UNCLEAR"],
  ["1.234", "1.234", "1,234"],
  ["1.234,5", "NUMBER_UNCLEAR", "1,234.5"],
  ["1 234", "1,234", "1,234"],
  ["(12)", "-12", "-12"],
  ["−3", "-3", "-3"],
  ["－１２３４", "-1,234", "-1,234"],
  ["١٢٣٤٫٥", "1,234.5", "1,234.5"],
  ["12٫5", "12.5", "12.5"],
  ["12 %", "NUMBER_UNCLEAR", "NUMBER_UNCLEAR"],
  ["€5", "NUMBER_UNCLEAR", "NUMBER_UNCLEAR"],
])(
  "typing %s stores %s if the page uses decimal points, and %s with decimal commas",
  (text, withPoint, withComma) => {
    expect(type(text)).toBe(withPoint);
    globalThis.RESOURCES = { NUMBER_DECIMAL_SEPARATOR: "," };
    expect(type(text)).toBe(withComma);
  },
);

test("a rule is shown in the page's number format, and stored in the server's", () => {
  globalThis.RESOURCES = { NUMBER_DECIMAL_SEPARATOR: "," };
  const stored = { nodeType: "And", operands: [over("1,234.5"), over(0.25)] };
  const { isAnd, rules, write } = readAll(stored);
  expect(rules.map(({ value }) => value)).toEqual(["1.234,5", "0,25"]);
  expect(write(isAnd, rules)).toEqual(stored);
  const changed = rules.map((rule) => ({ ...rule, operator: "equal" }));
  expect(write(isAnd, changed)).toMatchObject({
    operands: [{ right: { value: "1,234.5" } }, { right: { value: "0.25" } }],
  });
});
