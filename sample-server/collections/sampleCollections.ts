import type { Company } from "../company/company.ts";
import type { DimensionId } from "../company/dimensions.ts";
import { DEFAULT_CATEGORY_ID, HEAD_OFFICE_CATEGORY_ID } from "../dataSets.ts";
import { formatDimensionIds } from "../widgets/drills/selections.ts";
import { Collections } from "./Collections.ts";

interface CollectionPlan {
  readonly dimensionId: DimensionId;
  readonly categoryId: number;
  /** Collections with their members, and folders with their content, by name. */
  readonly content: Content;
}

interface Content {
  readonly [name: string]: readonly string[] | Content;
}

const PLANS: readonly CollectionPlan[] = [
  {
    dimensionId: "store",
    categoryId: DEFAULT_CATEGORY_ID,
    content: {
      "Capital Cities": ["Dublin", "Amsterdam", "Berlin", "Paris", "Lisbon", "Madrid"],
      Ports: ["Rotterdam", "Antwerp", "Hamburg", "Bremen", "Porto"],
      "Under Review": {
        "Opened This Year": ["Freiburg", "Galway"],
        "Rent Runs Out": { "In Spring": ["Utrecht"], "In Autumn": ["Nantes", "Valencia"] },
      },
    },
  },
  {
    dimensionId: "store",
    categoryId: HEAD_OFFICE_CATEGORY_ID,
    content: {
      "Reporting to the Board": ["Munich", "Paris", "Madrid"],
      Comparable: {
        "Not Rebuilt": ["Galway", "Nantes"],
        "Open All Year": ["Galway", "Porto", "Freiburg"],
      },
    },
  },
  {
    dimensionId: "region",
    categoryId: DEFAULT_CATEGORY_ID,
    content: { "The South": ["Germany South", "France", "Iberia"] },
  },
  {
    dimensionId: "category",
    categoryId: DEFAULT_CATEGORY_ID,
    content: {
      "Campaigns <2027>": { "Spring & Garden": ["Plants & Pots", "Garden Furniture"] },
      Presents: ["Candles", "Sweets & Gifts", "Toys"],
    },
  },
];

const DYNAMIC = ["Opened This Year"];
/** These collections contain all members except those in their list. */
const EXCLUDING = ["Not Rebuilt", "Open All Year"];

export function makeSampleCollections(company: Company): Collections {
  const collections = new Collections();
  for (const { dimensionId, categoryId, content } of PLANS) {
    const dimension = company.dimensions[dimensionId];
    const scope = { categoryId, dimensionIds: formatDimensionIds(dimension) };
    const fill = (parentId: number, inside: Content): void => {
      for (const [name, entries] of Object.entries(inside)) {
        const common = { ...scope, name, parentId };
        if (isContent(entries)) {
          fill(collections.add({ ...common, type: "folder" }).id, entries);
          continue;
        }
        const members = dimension.members.filter((member) => entries.includes(member.name));
        collections.add({
          ...common,
          type: "collection",
          members,
          isExclude: EXCLUDING.includes(name),
          isDynamic: DYNAMIC.includes(name),
        });
      }
    };
    fill(0, content);
  }
  return collections;
}

function isContent(held: readonly string[] | Content): held is Content {
  return !Array.isArray(held);
}
