import { anyOf, boolean, just, optional, orNull, type Questions, text } from "../shapes.ts";
import { dashboard, form } from "./forms.ts";
import { id } from "./values.ts";

const treeChange = { ...dashboard, id, treeAction: text, path: text };

export const catalogue: Questions = {
  "GET dashboard/list": {
    own: { ...form, action: text, type: just("user") },
    folder: {
      ...form,
      action: text,
      path: text,
      shortResponse: just(true),
      pathContainsType: just(true),
      isForSaving: optional(just(true)),
    },
  },
  "GET dashboard/search": {
    names: { ...form, action: text, criteria: text, shortResponse: just(true) },
  },
  "POST dashboard/favorite": {
    star: { ...form, action: text, id, value: boolean },
  },
  "POST dashboard/tree": {
    "dashboard or folder": {
      ...treeChange,
      treeAction: just("sethome", "removehome", "removedashboard"),
    },
    "another name": { ...treeChange, treeAction: just("renamedashboard"), newPath: text },
    folder: {
      ...treeChange,
      treeAction: just("addfolder", "removefolder"),
      id: anyOf(orNull(id), just("")),
    },
    "another name of a folder": {
      ...treeChange,
      treeAction: just("renamefolder"),
      id: anyOf(orNull(id), just("")),
      newPath: text,
    },
  },
};
