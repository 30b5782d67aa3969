import {
  type Catalogue,
  depthOf,
  nameOf,
  normalizePath,
  parentFolderOf,
  topFolderOf,
} from "./Catalogue.ts";
import { addMembersOfCollections } from "./collections/routes.ts";
import { isFavorite, recordAccess } from "./dashboardLists.ts";
import { makeSavedState } from "./dashboards/savedState.ts";
import type { User } from "./dataSets.ts";
import type { SignedInCall, SignedInRoutes } from "./routing.ts";
import { type Fields, parseJson, toFields } from "./widgets/json.ts";

/** Saves, moves and deletes dashboards and folders, and sets the home dashboard. */
export const catalogueChangeRoutes: SignedInRoutes = {
  "dashboard/tree": changeTree,
  "dashboard/save": (call) => saveAs(addMembersOfCollections(call)),
};

interface CatalogueChange {
  readonly path: string;
  readonly newPath: string;
  readonly id: string | undefined;
  readonly user: User;
}

/** Each action returns an error message if the change is not possible. */
const actions: Readonly<
  Record<string, (catalogue: Catalogue, change: CatalogueChange) => string | undefined>
> = {
  sethome(catalogue, { path, user }) {
    const dashboard = catalogue.dashboards.find((candidate) => candidate.path === path);
    if (!dashboard) return "Only a dashboard can open after the sign-in.";
    user.homeDashboardId = dashboard.id;
  },
  removehome(_, { user }) {
    user.homeDashboardId = undefined;
  },
  removedashboard(catalogue, { id }) {
    catalogue.removeDashboard(id);
  },
  removefolder(catalogue, { path }) {
    if (depthOf(path) < 2) return "This folder cannot be deleted.";
    catalogue.removeFolder(path);
  },
  renamedashboard(catalogue, { id, newPath }) {
    if (catalogue.has(newPath)) return describeNameConflict(newPath);
    const dashboard = catalogue.dashboards.find((candidate) => candidate.id === id);
    if (!dashboard) return "This dashboard no longer exists.";
    if (!catalogue.has(parentFolderOf(newPath))) return "This folder no longer exists.";
    dashboard.path = newPath;
  },
  renamefolder(catalogue, { path, newPath }) {
    if (depthOf(path) < 2) return "This folder cannot be renamed.";
    if (catalogue.has(newPath)) return describeNameConflict(newPath);
    catalogue.renameFolder(path, newPath);
  },
  addfolder(catalogue, { path }) {
    if (catalogue.has(path)) return describeNameConflict(path);
    catalogue.addFolder(path);
  },
};

function changeTree({ session: { user }, state, fields }: SignedInCall): unknown {
  const { treeAction = "", id } = fields;
  const path = normalizePath(fields.path ?? "");
  const action = Object.hasOwn(actions, treeAction) ? actions[treeAction] : undefined;
  const infoMessage = action
    ? action(state.catalogue, { path, id, newPath: normalizePath(fields.newPath ?? ""), user })
    : `There is no ${treeAction}.`;
  if (infoMessage) return { success: false, infoMessage };
  const isNew = treeAction === "addfolder";
  return { success: true, ...(isNew && { updatedNode: { nodeType: topFolderOf(path) } }) };
}

function describeNameConflict(path: string): string {
  return `There is already a “${nameOf(path)}” here.`;
}

function isRequestedFolder(path: string, { type, parentName, isParentRoot }: Fields): boolean {
  return (
    topFolderOf(path) === String(type).toLowerCase() &&
    nameOf(path) === parentName &&
    depthOf(path) <= 2 === (isParentRoot === true)
  );
}

/**
 * Saves the open dashboard under another name. Clients don't send the path of the folder, but some of its
 * properties.
 */
function saveAs(call: SignedInCall): unknown {
  const { state, fields } = call;
  const { catalogue } = state;
  const { name, isOverwrite, carryOverKMANData, ...folderProperties } = toFields(
    parseJson(fields.saveParams),
  );
  const opened = state.openDashboards.get(fields.sid ?? "");
  const folder = catalogue.folders.find((path) => isRequestedFolder(path, folderProperties));
  if (!opened) return { errorMessage: "Please open the dashboard again before you save it." };
  if (!folder) return { errorMessage: "This folder no longer exists." };

  const path = normalizePath(folder + name);
  if (parentFolderOf(path) !== folder) return { errorMessage: "This name cannot be used." };
  const existing = catalogue.dashboards.find((dashboard) => dashboard.path === path);
  if (existing && isOverwrite !== true) {
    return { dashboardExists: true, message: `${describeNameConflict(path)} Replace it?` };
  }
  if (existing && carryOverKMANData !== true) state.knowledge.forgetDashboard(existing.id);
  catalogue.removeDashboard(existing?.id);
  const saved = {
    id: existing?.id ?? crypto.randomUUID(),
    path,
    isFavorite: existing?.isFavorite ?? false,
    lastAccessed: undefined,
    ...makeSavedState(state.company, opened.dashboard, fields),
  };
  recordAccess(call, saved);
  catalogue.addDashboard(saved);
  state.savedLayouts.set(saved.id, state.savedLayouts.get(opened.dashboard.id));
  return { id: saved.id, path, name: nameOf(path), isFavorite: isFavorite(call, saved) };
}
