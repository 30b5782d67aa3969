import { type CompleteSelection, Filter } from "../../widgets/Filter.ts";
import type { FilterContext } from "../FilterPanel.ts";
import type { NodeFields } from "./tree/CollectionNode.ts";

/** Members of one key or dimension that will be saved as a collection or applied as a filter. */
export interface DimensionMembers {
  readonly keyId: number | undefined;
  /** -1 for the members of the key itself. */
  readonly dimId: number;
  /** The name of the key or dimension. */
  readonly title: string;
  readonly selection: CompleteSelection;
}

/** Creates a filter for members that are not saved as a collection. */
export function createMemberFilter(
  members: DimensionMembers,
  identifier: unknown,
  context: FilterContext,
): Filter {
  const { keyId, dimId, title, selection } = members;
  const filter = new Filter({
    ...filterGroupFields(context),
    type: "tempCollection",
    keyId,
    dimId,
    identifier,
    name: title,
  });
  return filter.withSelection(selection);
}

export function createCollectionFilter(
  node: NodeFields,
  identifier: unknown,
  context: FilterContext,
): Filter {
  const { keyId, dimId, text, keyDimText, isDynamic, filterTreeFilter } = node;
  return new Filter({
    ...filterGroupFields(context),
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

function filterGroupFields({ dateSetupId, widget }: FilterContext): object {
  const group = dateSetupId === undefined ? (widget ? "widget" : "workspace") : "date";
  return { group, dateSetupId, isVisibleToAdvancedViewers: true };
}
