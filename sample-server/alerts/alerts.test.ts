import { beforeAll, describe, expect, it } from "vitest";
import { resolveDateChoice } from "../company/calendar.ts";
import { makeCompany } from "../company/company.ts";
import { MEASURES } from "../company/measures.ts";
import { calculateMeasure, queryFigures } from "../company/query.ts";
import { SampleServer } from "../SampleServer.ts";

const server = new SampleServer();
const alerts = server.widgetAlerts;
let instanceId: string;

function post(path: string, body: BodyInit, headers = {}): Promise<Response> {
  const request = { method: "POST", body, headers: { instanceId, ...headers } };
  return server.answer(new Request(`http://shop.test/server/${path}`, request));
}

beforeAll(async () => {
  const login = { resource: "authentication", username: "demo", password: "demo" };
  const answer = await server.answer(
    new Request("http://shop.test/server/mobile.ashx", {
      method: "POST",
      body: new URLSearchParams({ ...login, serverIndex: "0" }),
    }),
  );
  ({ instanceId } = await answer.json());
});

it("an alert names exactly the stores that are behind their plan", () => {
  const company = makeCompany();
  const periods = [resolveDateChoice("yearToDate", company.days)];
  const { sales, plan } = MEASURES;
  const behind = company.dimensions.store.members.filter(({ hostCode }) => {
    const filters = [{ dimension: company.dimensions.store, hostCodes: [hostCode] }];
    const [row = new Float64Array()] = queryFigures(company, {
      measures: [sales, plan],
      periods,
      filters,
    });
    return calculateMeasure(row, sales) < 0.9 * calculateMeasure(row, plan);
  });
  expect(alerts[0]?.widgetAlert.message).toBe(
    `This concerns ${behind.map(({ name }) => name).join(", ")}.`,
  );
});

describe("the readable text of alert criteria", () => {
  const convert = (formula: unknown, query = "to=readableText&from=ast") =>
    post(`api/rules/formulas?${query}`, JSON.stringify(formula), {
      "content-type": "application/json",
    });

  it("contains the names of the measures", async () => {
    const texts = alerts.map(async ({ widgetAlert }) =>
      (await convert(widgetAlert.criteriaFormula)).json(),
    );
    expect(await Promise.all(texts)).toEqual([
      "Plan reached < 90.0%",
      "Returns > 1.2 × Returns last year and (Returns % >= 5.0% or Sales < Sales last year)",
    ]);
  });

  it.each([null, {}, [], { type: "and" }, { type: "compare", operator: "toString" }, "x < 1"])(
    "is refused for an invalid formula: %j",
    async (formula) => {
      expect((await convert(formula)).status).toBe(400);
    },
  );

  it("is refused without a session", async () => {
    const request = { method: "POST", body: "{}" };
    const address = "http://shop.test/server/api/rules/formulas?to=readableText&from=ast";
    expect((await server.answer(new Request(address, request))).status).toBe(403);
  });
});

it("an alert opens its dashboard with its widget in front and loaded", async () => {
  const [{ id, widgetAlert } = { id: "", widgetAlert: {} }] = alerts;
  const open = { resource: "dashboard", action: "open", lazyLoadWidgets: "true", id };
  const fields = { ...open, widgetAlert: JSON.stringify(widgetAlert) };
  const answer = await (await post("mobile.ashx", new URLSearchParams(fields))).json();
  expect(answer.widgets).toContainEqual(expect.objectContaining({ id: 7, isLoaded: true }));
  expect(answer.widgets).toContainEqual(expect.objectContaining({ id: 1, isLoaded: false }));
});
