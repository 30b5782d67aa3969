import { anyOf, boolean, type KnownRequests, oneOf, optional, orNull, text } from "../shapes.ts";
import { dashboard, form } from "./forms.ts";
import { id } from "./values.ts";

const treeChange = { ...dashboard, id, treeAction: text, path: text };

export const catalogue: KnownRequests = {
  "GET dashboard/list": {
    own: { ...form, action: text, type: oneOf("user") },
    folder: {
      ...form,
      action: text,
      path: text,
      shortResponse: oneOf(true),
      pathContainsType: oneOf(true),
      isForSaving: optional(oneOf(true)),
    },
  },
  "GET dashboard/search": {
    names: { ...form, action: text, criteria: text, shortResponse: oneOf(true) },
  },
  "POST dashboard/favorite": {
    star: { ...form, action: text, id, value: boolean },
  },
  "POST dashboard/tree": {
    "dashboard or folder": {
      ...treeChange,
      treeAction: oneOf("sethome", "removehome", "removedashboard"),
    },
    "another name": { ...treeChange, treeAction: oneOf("renamedashboard"), newPath: text },
    folder: {
      ...treeChange,
      treeAction: oneOf("addfolder", "removefolder"),
      id: anyOf(orNull(id), oneOf("")),
    },
    "another name of a folder": {
      ...treeChange,
      treeAction: oneOf("renamefolder"),
      id: anyOf(orNull(id), oneOf("")),
      newPath: text,
    },
  },
};
