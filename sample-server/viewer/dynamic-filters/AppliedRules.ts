import { type Fields, toFields, toList } from "../../widgets/json.ts";
import { writeRules } from "./criteria.ts";

interface Applied {
  /** Absent for rules about the whole dashboard. */
  readonly widgetId: number | undefined;
  /** Names the filter of the members that fulfilled them. */
  readonly identifier: string;
  readonly hostCodes: readonly string[];
  readonly rules: Fields;
}

/** The rules behind filters of an open dashboard. Other members than theirs were chosen by hand. */
export class AppliedRules {
  #all: readonly Applied[] = [];

  add(applied: Applied): void {
    this.#all = [...this.#all, applied];
  }

  /** Has each filter of a widget, or of the dashboard, tell the rules that it stands for. */
  explain(filters: unknown, widgetId?: number): unknown {
    if (!Array.isArray(filters)) return filters;
    return filters.map((item: unknown) => {
      const { identifier, group, members } = toFields(item);
      const hostCodes = toList(members).map((member) => toFields(member).value);
      const about = group === "widget" ? widgetId : undefined;
      const found = this.#all.findLast(
        (applied) =>
          applied.identifier === identifier &&
          applied.widgetId === about &&
          applied.hostCodes.join() === hostCodes.join(),
      );
      return found ? { ...toFields(item), ...describe(found.rules) } : item;
    });
  }
}

function describe(rules: Fields): Fields {
  const formulaString = writeRules(toFields(rules.criteria));
  return {
    collectionSubType: "dynamicFilter",
    isServerDynamic: true,
    displayText: rules.dynamicFilterName || formulaString,
    filterTreeFilter: { ...rules, criteriaFormula: rules.criteria, formulaString },
  };
}
