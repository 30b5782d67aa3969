import { refuse, type SignedInCall, type SignedInRoutes } from "../routing.ts";
import { formatCriteria } from "./criteria.ts";

/** Converts the criteria of alerts into readable text. */
export const formulaRoutes: SignedInRoutes = {
  "api/rules/formulas": convertFormula,
};

function convertFormula({ request, fields }: SignedInCall): unknown {
  if (request.method !== "POST") return refuse(405, "Formulas are posted.");
  if (fields.from !== "ast" || fields.to !== "readableText") {
    return refuse(400, `There is no way from ${fields.from} to ${fields.to}.`);
  }
  const text = formatCriteria(request.json);
  return text === undefined ? refuse(400, "This is no formula.") : Response.json(text);
}
