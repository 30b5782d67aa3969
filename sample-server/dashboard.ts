import { nameOf, toPath } from "./Catalogue.ts";
import { makeGroups } from "./collections/groups.ts";
import { listVisible, resolveCollections } from "./collections/routes.ts";
import type { Company } from "./company/company.ts";
import { changeForGood } from "./dashboards/changes.ts";
import { readSaved } from "./dashboards/filters.ts";
import { keepState, listSaved } from "./dashboards/keepState.ts";
import { resolveMapSelection } from "./dashboards/mapSelection.ts";
import { listFilterMembers, pageMembers } from "./dashboards/memberPages.ts";
import { describeWhole } from "./dashboards/offlineSync.ts";
import {
  type DashboardRequest,
  type OpenedDashboard,
  openDashboard,
  updateDashboard,
} from "./dashboards/open.ts";
import type { SampleDashboard } from "./dashboards/sampleDashboards.ts";
import { spawnDashboard } from "./dashboards/spawn.ts";
import { describeFilterSets } from "./filter-sets/filterSets.ts";
import {
  addGlobalFilter,
  keepGlobalFilter,
  readGlobalFilter,
} from "./filter-sets/storedSelections.ts";
import { isFavorite, noteAccess } from "./listing.ts";
import { listLocationMembers } from "./locations/routes.ts";
import { refuse, type SignedInCall, type SignedInRoutes } from "./routing.ts";
import { parse } from "./widgets/json.ts";

/**
 * Answers the phone client's requests about open dashboards. Opening a dashboard returns its `sid`. Later
 * requests contain everything that the user has changed, because the server stores little else.
 */
export const dashboard: SignedInRoutes = {
  "dashboard/open": (call) => open(readSelected(call)),
  "dashboard/spawn": (call) => spawn(readSelected(call)),
  "dashboard/update": (call) => update(readSelected(call)),
  "dashboard/getKeyDimMembers": (call) => askAbout(resolveCollections(call), pageMembers),
  "dashboard/listFilterMembers": (call) =>
    call.fields.useDefaultDashboard === "true"
      ? listLocationMembers(call)
      : askAbout(call, listFilterMembers),
  "dashboard/saveMobileLayout": saveLayout,
  "dashboard/share": (call) => share(resolveCollections(call)),
};

/** Adds the filters that the user has locked for all dashboards, and the members of saved collections. */
function readSelected(call: SignedInCall): SignedInCall {
  const { globalFilter } = call.session.user;
  const isFiltered = call.fields.useGlobalFilterSet === "true" && globalFilter !== undefined;
  const fields = isFiltered ? addGlobalFilter(call.fields, globalFilter) : call.fields;
  return resolveCollections({ ...call, fields });
}

function open(call: SignedInCall): unknown {
  const { state, fields } = call;
  const shared = state.shares.get(fields.sharedDashboardFile ?? "");
  if (shared) return begin(withLook(call, shared.look), shared);

  const found = findDashboard(call);
  if (!found) return { errorMessage: "This dashboard no longer exists." };
  noteAccess(call, found);
  return begin(withLook(call, found.look), found);
}

/**
 * If the user opens the dashboard to explore it, the steps in the request become part of the dashboard. The
 * client doesn't send them again.
 */
function begin(call: SignedInCall, found: OpenedDashboard): unknown {
  if (!found.makeContent().isExploring) return show(call, found);
  const { widgets: _, ...fields } = call.fields;
  return show(
    { ...call, fields },
    { ...found, ...keepState(call.state.company, found, call.fields) },
  );
}

/**
 * Adds the layout and filters with which the dashboard was saved. A client that reopens the dashboard sends
 * its own, which include all later changes.
 */
function withLook(call: SignedInCall, look: SampleDashboard["look"]): SignedInCall {
  const { fields } = call;
  // The saved filters replace those in the request, so the locked ones must be added again.
  return fields.action === "update"
    ? call
    : readSelected({ ...call, fields: { ...fields, ...look } });
}

/** Clients identify a dashboard by its id, by its path, or only by its name. */
function findDashboard({ state, fields }: SignedInCall) {
  const { id, path, dashboardFile, sharedDashboardFile, dashboard: name } = fields;
  const file = dashboardFile ?? sharedDashboardFile ?? path;
  const wantedPath = file && toPath(file.replace(/\.dash$/i, ""));
  const ending = name && toPath(name);
  return state.catalogue.dashboards.find((candidate) => {
    if (wantedPath) return candidate.path === wantedPath;
    return ending ? candidate.path.endsWith(ending) : candidate.id === id;
  });
}

/** Copies the open dashboard, or one of its widgets, into a new dashboard that the user can explore. */
function spawn(call: SignedInCall): unknown {
  const source = call.state.opened.get(call.fields.sid ?? "")?.dashboard ?? findDashboard(call);
  const { widgets, ...fields } = call.fields;
  const { company } = call.state;
  const saved = {
    ...readSaved(company, fields),
    ...(source && { parameters: listSaved(company, source.makeContent(), call.fields) }),
  };
  const spawned = spawnDashboard(source, Number(fields.widgetId ?? Number.NaN), widgets, saved);
  return show({ ...call, fields }, spawned);
}

function show(call: SignedInCall, shown: OpenedDashboard): unknown {
  const { fields, session, state } = call;
  const sid = crypto.randomUUID();
  state.opened.set(sid, { dashboard: shown, fields });
  const answer = openDashboard(companyOf(call), shown, { ...describeRequest(call, shown), sid });
  const listed = state.catalogue.dashboards.find(({ id }) => id === shown.id);
  const favorite = listed !== undefined && isFavorite(call, listed);
  return { ...answer, favorite, userFilterSets: describeFilterSets(session) };
}

function update(call: SignedInCall): unknown {
  const { state } = call;
  const { sid } = call.fields;
  if (call.fields.subAction === "offlineSync") return describeForOffline(call);
  // An update without a `sid` opens the dashboard, with the widget states from the request.
  if (!sid) return open(call);
  return askAbout(call, (company, shown, request) => {
    const previousFields = state.opened.get(sid)?.fields;
    const fields = resolveMapSelection(company, shown, request);
    const asked = { ...request, fields, previousFields };
    const changed = changeForGood(shown, fields);
    const answer = updateDashboard(company, changed, asked);
    // A refused request must not change anything.
    if (answer.errorMessage) return answer;
    const locked = readGlobalFilter(fields);
    if (locked) keepGlobalFilter(call, locked);
    state.opened.set(sid, { dashboard: changed, fields });
    return answer;
  });
}

/** Describes a dashboard for a copy on the device, including the notes of its users. */
function describeForOffline(call: SignedInCall): unknown {
  return askAbout(call, (company, shown, request) => ({
    ...describeWhole(company, shown, request),
    dashboardInfo: call.state.knowledge.ofDashboard(shown.id, nameOf(shown.path)),
  }));
}

/** Returns the company's data with the collections by which this user can group widgets. */
function companyOf(call: SignedInCall): Company {
  const { company } = call.state;
  return { ...company, groups: makeGroups(company, listVisible(call)) };
}

/** Passes the client's open dashboard to `answer`, or returns an error message if there is none. */
function askAbout(
  call: SignedInCall,
  answer: (company: Company, shown: OpenedDashboard, request: DashboardRequest) => unknown,
): unknown {
  const { state, fields } = call;
  const { sid = "", id } = fields;
  const opened = state.opened.get(sid)?.dashboard;
  // After a restart, the server no longer knows the handle, but the client continues with its open dashboard.
  const shown = opened && (!id || opened.id === id) ? opened : findDashboard(call);
  if (!shown) return { errorMessage: "This dashboard no longer exists." };
  return answer(companyOf(call), shown, { ...describeRequest(call, shown), sid });
}

/**
 * Saves the layout for the dashboard with the id from the request, even if the handle belongs to another one.
 */
function saveLayout({ state, fields }: SignedInCall): unknown {
  const id = fields.id ?? state.opened.get(fields.sid ?? "")?.dashboard.id;
  const layout = parse(fields.layout);
  if (!id || !layout) return { errorMessage: "The layout could not be saved." };
  state.layouts.set(id, layout);
  return { success: true };
}

/** Returns a key that opens the dashboard as it is now. */
function share({ state, fields }: SignedInCall): unknown {
  const opened = state.opened.get(fields.sid ?? "");
  if (!opened) return refuse(404, "Please open the dashboard again before you share it.");
  // Clients recognise shared dashboards by this ending.
  const key = `${crypto.randomUUID()}.dash`;
  state.shares.set(key, {
    ...opened.dashboard,
    ...keepState(state.company, opened.dashboard, fields),
  });
  return { message: key };
}

function describeRequest({ base, state, session, fields }: SignedInCall, { id }: OpenedDashboard) {
  const features = Object.entries(session.dataSet.features);
  return {
    fields,
    mapService: `${base}/maps/wms`,
    features: Object.fromEntries(features.map(([name, value]) => [name, value === true])),
    savedLayout: state.layouts.get(id),
    isStrict: session.dataSet.isStrict === true,
    hasOlderGrids: session.dataSet.hasOlderGrids === true,
    isAdvancedViewer: session.user.isAdvancedViewer,
    currencyId: session.user.currencyId,
    findByPath: (path: string) =>
      state.catalogue.dashboards.find((candidate) => candidate.path === path),
  };
}
