import { type Fields, toFields, toList } from "../../widgets/json.ts";
import { writeRules } from "./criteria.ts";

interface Applied {
  /** Undefined for rules about the whole dashboard. */
  readonly widgetId: number | undefined;
  /** The key of the filter that contains the members. */
  readonly identifier: string;
  readonly hostCodes: readonly string[];
  readonly rules: Fields;
}

/**
 * The rules from which filters of an open dashboard were made. If a filter now has other members, the user
 * has chosen them.
 */
export class AppliedRules {
  #all: readonly Applied[] = [];

  add(applied: Applied): void {
    this.#all = [...this.#all, applied];
  }

  /** Adds to each filter the rules from which it was made. */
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
