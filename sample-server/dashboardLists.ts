import { depthOf, nameOf, normalizePath, parentFolderOf, topFolderOf } from "./Catalogue.ts";
import type { SampleDashboard } from "./dashboards/sampleDashboards.ts";
import { DEFAULT_CATEGORY_ID } from "./dataSets.ts";
import { refuse, type SignedInCall, type SignedInRoutes } from "./routing.ts";

const byName = new Intl.Collator("en", { numeric: true });

/** Lists and searches the folders and dashboards, and marks favourites. */
export const listRoutes: SignedInRoutes = {
  "dashboard/list": (call) =>
    call.fields.type === "user" ? listFavoritesAndRecent(call) : listFolder(call),
  "dashboard/search": search,
  "dashboard/favorite": markFavorite,
};

/** Returns the user's favourites, and the dashboards that the user has opened before. */
function listFavoritesAndRecent(call: SignedInCall): unknown {
  const dashboards = call.state.catalogue.dashboards.filter(
    (dashboard) => isFavorite(call, dashboard) || getLastAccess(call, dashboard),
  );
  return { dashboards: dashboards.map((dashboard) => describeDashboard(call, dashboard)) };
}

/** `isFavorite` of a dashboard is about the sample user. Other users have a list of their own. */
export function isFavorite(
  { session }: SignedInCall,
  { id, isFavorite }: SampleDashboard,
): boolean {
  return session.user.favorites?.has(id) ?? isFavorite;
}

function getLastAccess({ session }: SignedInCall, { id, lastAccessed }: SampleDashboard) {
  const accessTimes = session.user.lastAccessed;
  return accessTimes ? accessTimes.get(id) : lastAccessed;
}

export function recordAccess({ session }: SignedInCall, dashboard: SampleDashboard): void {
  const accessTimes = session.user.lastAccessed;
  if (accessTimes) accessTimes.set(dashboard.id, new Date());
  else dashboard.lastAccessed = new Date();
}

function listFolder(call: SignedInCall): unknown {
  const { folders, dashboards } = call.state.catalogue;
  const path = findFolder(call, normalizePath(call.fields.path ?? "/"));
  if (!path) return refuse(404, "This folder no longer exists.");
  const isIn = (entry: string) => entry !== path && parentFolderOf(entry) === path;
  return {
    path,
    ...(path !== "/" && { folderName: nameOf(path) }),
    folders: folders
      .filter((folder) => isIn(folder) && isAccessible(call, folder))
      .map(describeFolder),
    dashboards: dashboards
      .filter((dashboard) => isIn(dashboard.path))
      .map((dashboard) => describeDashboard(call, dashboard))
      .sort((one, other) => byName.compare(one.name, other.name)),
    ...(call.fields.isForSaving === "true" && describeSaveFolder(path)),
  };
}

/** Clients leave out `/Published` at the start of the path if the server has no private dashboards. */
function findFolder(call: SignedInCall, path: string): string | undefined {
  const folders = call.state.catalogue.folders.filter((folder) => isAccessible(call, folder));
  return [path, `/Published${path}`].find((candidate) => folders.includes(candidate));
}

export function listAccessibleDashboards(
  call: Pick<SignedInCall, "session" | "state">,
): readonly SampleDashboard[] {
  return call.state.catalogue.dashboards.filter(({ path }) => isAccessible(call, path));
}

function isAccessible({ session }: Pick<SignedInCall, "session">, path: string): boolean {
  const { dataSet, user } = session;
  if (topFolderOf(path) !== "private") return true;
  return user.hasPrivateDashboards === true && dataSet.features.supportsPrivateDashboards === true;
}

/** Clients send these fields back when the user saves a dashboard in this folder. */
function describeSaveFolder(path: string) {
  return {
    parentName: path === "/" ? null : nameOf(path),
    isParentRoot: depthOf(path) <= 2,
    categoryId: DEFAULT_CATEGORY_ID,
    type: topFolderOf(path) ?? null,
  };
}

function search(call: SignedInCall): unknown {
  const words = (call.fields.criteria ?? "").toLowerCase().split(/\s+/);
  const matching = listAccessibleDashboards(call).filter(({ path }) => {
    const name = nameOf(path).toLowerCase();
    return words.every((word) => name.includes(word));
  });
  return { dashboards: matching.map((dashboard) => describeDashboard(call, dashboard)) };
}

function markFavorite({ session, state, fields }: SignedInCall): unknown {
  const dashboard = state.catalogue.dashboards.find(({ id }) => id === fields.id);
  if (!dashboard) return refuse(404, "This dashboard no longer exists.");
  const { favorites } = session.user;
  if (!favorites) dashboard.isFavorite = fields.value === "true";
  else if (fields.value === "true") favorites.add(dashboard.id);
  else favorites.delete(dashboard.id);
  return {};
}

function describeDashboard(call: SignedInCall, dashboard: SampleDashboard) {
  const { id, path } = dashboard;
  const lastAccessed = getLastAccess(call, dashboard);
  return {
    id,
    name: nameOf(path),
    path,
    type: topFolderOf(path),
    categoryId: DEFAULT_CATEGORY_ID,
    isFolder: false,
    isHome: id === call.session.user.homeDashboardId,
    favorite: isFavorite(call, dashboard),
    ...(lastAccessed && { lastAccessed }),
    imageUrl: `images/dashboards/${id}.svg`,
    isMobileReady: true,
    isDirty: false,
    isExploreView: false,
  };
}

function describeFolder(path: string): unknown {
  return {
    name: nameOf(path),
    path,
    type: topFolderOf(path),
    categoryId: DEFAULT_CATEGORY_ID,
    isFolder: true,
    isHome: false,
  };
}
