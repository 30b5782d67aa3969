import { Filter, type WholeSelection } from "../../widgets/Filter.ts";
import type { FilterContext } from "../FilterPanel.ts";
import type { NodeFields } from "./tree/CollectionNode.ts";

/** Members of one key or dimension that will be saved as a collection or applied as a filter. */
export interface ChosenMembers {
  readonly keyId: number | undefined;
  /** -1 for the members of the key itself. */
  readonly dimId: number;
  /** The name of the key or dimension. */
  readonly title: string;
  readonly passing: WholeSelection;
}

/** Creates a filter for members that are not saved as a collection. */
export function createMemberFilter(
  chosen: ChosenMembers,
  identifier: unknown,
  context: FilterContext,
): Filter {
  const { keyId, dimId, title, passing } = chosen;
  const filter = new Filter({
    ...groupFieldsOf(context),
    type: "tempCollection",
    keyId,
    dimId,
    identifier,
    name: title,
  });
  return filter.withSelection(passing);
}

export function createCollectionFilter(
  node: NodeFields,
  identifier: unknown,
  context: FilterContext,
): Filter {
  const { keyId, dimId, text, keyDimText, isDynamic, filterTreeFilter } = node;
  return new Filter({
    ...groupFieldsOf(context),
    type: "collection",
    collection: {
      id: node.engineId,
      categoryId: node.categoryId,
      keyDimension: { keyId, dimId },
    },
    keyId,
    dimId,
    identifier,
    isDynamic,
    filterTreeFilter,
    name: keyDimText,
    displayText: text,
    collectionName: text,
    members: [],
    permissions: { canView: true, clearFilters: true, edit: false, remove: true },
  });
}

function groupFieldsOf({ dateSetupId, widget }: FilterContext): object {
  const group = dateSetupId === undefined ? (widget ? "widget" : "workspace") : "date";
  return { group, dateSetupId, isVisibleToAdvancedViewers: true };
}
