import { depthOf, nameOf, parentOf, toPath, typeOf } from "./Catalogue.ts";
import type { SampleDashboard } from "./dashboards/sampleDashboards.ts";
import { CATEGORY_ID } from "./dataSets.ts";
import { refuse, type SignedInCall, type SignedInRoutes } from "./routing.ts";

const byName = new Intl.Collator("en", { numeric: true });

/** Lists and searches the folders and dashboards, and marks favourites. */
export const listing: SignedInRoutes = {
  "dashboard/list": (call) => (call.fields.type === "user" ? listOwn(call) : listFolder(call)),
  "dashboard/search": search,
  "dashboard/favorite": markFavorite,
};

/** Returns the user's favourites, and the dashboards that the user has opened before. */
function listOwn(call: SignedInCall): unknown {
  const own = call.state.catalogue.dashboards.filter(
    (dashboard) => isFavorite(call, dashboard) || lastAccessOf(call, dashboard),
  );
  return { dashboards: own.map((dashboard) => describeDashboard(call, dashboard)) };
}

/** `isFavorite` of a dashboard is about the sample user. Other users have a list of their own. */
export function isFavorite(
  { session }: SignedInCall,
  { id, isFavorite }: SampleDashboard,
): boolean {
  return session.user.favorites?.has(id) ?? isFavorite;
}

function lastAccessOf({ session }: SignedInCall, { id, lastAccessed }: SampleDashboard) {
  const own = session.user.lastAccessed;
  return own ? own.get(id) : lastAccessed;
}

export function noteAccess({ session }: SignedInCall, dashboard: SampleDashboard): void {
  const own = session.user.lastAccessed;
  if (own) own.set(dashboard.id, new Date());
  else dashboard.lastAccessed = new Date();
}

function listFolder(call: SignedInCall): unknown {
  const { folders, dashboards } = call.state.catalogue;
  const path = findFolder(call, toPath(call.fields.path ?? "/"));
  if (!path) return refuse(404, "This folder no longer exists.");
  const isIn = (entry: string) => entry !== path && parentOf(entry) === path;
  return {
    path,
    ...(path !== "/" && { folderName: nameOf(path) }),
    folders: folders
      .filter((folder) => isIn(folder) && isOffered(call, folder))
      .map(describeFolder),
    dashboards: dashboards
      .filter((dashboard) => isIn(dashboard.path))
      .map((dashboard) => describeDashboard(call, dashboard))
      .sort((one, other) => byName.compare(one.name, other.name)),
    ...(call.fields.isForSaving === "true" && describePlace(path)),
  };
}

/** Clients leave out `/Published` at the start of the path if the server has no private dashboards. */
function findFolder(call: SignedInCall, path: string): string | undefined {
  const folders = call.state.catalogue.folders.filter((folder) => isOffered(call, folder));
  return [path, `/Published${path}`].find((candidate) => folders.includes(candidate));
}

export function listOffered(
  call: Pick<SignedInCall, "session" | "state">,
): readonly SampleDashboard[] {
  return call.state.catalogue.dashboards.filter(({ path }) => isOffered(call, path));
}

function isOffered({ session }: Pick<SignedInCall, "session">, path: string): boolean {
  const { dataSet, user } = session;
  if (typeOf(path) !== "private") return true;
  return user.hasPrivate === true && dataSet.features.supportsPrivateDashboards === true;
}

/** Clients send these fields back when the user saves a dashboard in this folder. */
function describePlace(path: string) {
  return {
    parentName: path === "/" ? null : nameOf(path),
    isParentRoot: depthOf(path) <= 2,
    categoryId: CATEGORY_ID,
    type: typeOf(path) ?? null,
  };
}

function search(call: SignedInCall): unknown {
  const words = (call.fields.criteria ?? "").toLowerCase().split(/\s+/);
  const found = listOffered(call).filter(({ path }) => {
    const name = nameOf(path).toLowerCase();
    return words.every((word) => name.includes(word));
  });
  return { dashboards: found.map((dashboard) => describeDashboard(call, dashboard)) };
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
  const lastAccessed = lastAccessOf(call, dashboard);
  return {
    id,
    name: nameOf(path),
    path,
    type: typeOf(path),
    categoryId: CATEGORY_ID,
    isFolder: false,
    isHome: id === call.session.user.homeId,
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
    type: typeOf(path),
    categoryId: CATEGORY_ID,
    isFolder: true,
    isHome: false,
  };
}
