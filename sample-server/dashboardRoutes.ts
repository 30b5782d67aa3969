import { nameOf, normalizePath } from "./Catalogue.ts";
import { makeCollectionDimensions } from "./collections/collectionDimensions.ts";
import { addMembersOfCollections, listVisibleCollections } from "./collections/routes.ts";
import type { Company } from "./company/company.ts";
import { isFavorite, recordAccess } from "./dashboardLists.ts";
import { readDatesAndPrices } from "./dashboards/dashboardSelections.ts";
import { makeExploredDashboard } from "./dashboards/exploredDashboard.ts";
import { resolveMapSelection } from "./dashboards/mapSelection.ts";
import { answerFilterMembers, answerMemberPage } from "./dashboards/memberPages.ts";
import { describeDashboardForDevice } from "./dashboards/offlineSync.ts";
import {
  type DashboardRequest,
  type OpenedDashboard,
  openDashboard,
  updateDashboard,
} from "./dashboards/openDashboard.ts";
import type { SampleDashboard } from "./dashboards/sampleDashboards.ts";
import { makeSavedState, readSavedParameters } from "./dashboards/savedState.ts";
import { applyStoredChanges } from "./dashboards/storedChanges.ts";
import { describeFilterSets } from "./filter-sets/filterSets.ts";
import {
  addGlobalFilter,
  readGlobalFilter,
  storeGlobalFilter,
} from "./filter-sets/storedSelections.ts";
import { answerLocationFilterMembers } from "./locations/routes.ts";
import { refuse, type SignedInCall, type SignedInRoutes } from "./routing.ts";
import { parseJson } from "./widgets/json.ts";

/**
 * Answers the phone client's requests about open dashboards. Opening a dashboard returns its `sid`. Later
 * requests contain everything that the user has changed, because the server stores little else.
 */
export const dashboardRoutes: SignedInRoutes = {
  "dashboard/open": open,
  "dashboard/spawn": (call) => spawn(addStoredFilters(call)),
  "dashboard/update": (call) => update(addStoredFilters(call)),
  "dashboard/getKeyDimMembers": (call) =>
    withOpenDashboard(addMembersOfCollections(call), answerMemberPage),
  "dashboard/listFilterMembers": (call) =>
    call.fields.useDefaultDashboard === "true"
      ? answerLocationFilterMembers(call)
      : withOpenDashboard(call, answerFilterMembers),
  "dashboard/saveMobileLayout": saveLayout,
  "dashboard/share": (call) => share(addMembersOfCollections(call)),
};

/** Adds the filters that the user has locked for all dashboards, and the members of saved collections. */
function addStoredFilters(call: SignedInCall): SignedInCall {
  const { globalFilter } = call.session.user;
  const isFiltered = call.fields.useGlobalFilterSet === "true" && globalFilter !== undefined;
  const fields = isFiltered ? addGlobalFilter(call.fields, globalFilter) : call.fields;
  return addMembersOfCollections({ ...call, fields });
}

function open(call: SignedInCall): unknown {
  const { state, fields } = call;
  const shared = state.sharedDashboards.get(fields.sharedDashboardFile ?? "");
  if (shared) return openWithSteps(addOpeningFields(call, shared.openingFields), shared);

  const found = findDashboard(call);
  if (!found) return { errorMessage: "This dashboard no longer exists." };
  recordAccess(call, found);
  return openWithSteps(addOpeningFields(call, found.openingFields), found);
}

/**
 * If the user opens the dashboard to explore it, the steps in the request become part of the dashboard. The
 * client doesn't send them again.
 */
function openWithSteps(call: SignedInCall, dashboard: OpenedDashboard): unknown {
  if (!dashboard.makeContent().isExploring) return openWithNewHandle(call, dashboard);
  const { widgets: _, ...fields } = call.fields;
  return openWithNewHandle(
    { ...call, fields },
    { ...dashboard, ...makeSavedState(call.state.company, dashboard, call.fields) },
  );
}

/**
 * Adds the layout and filters with which the dashboard was saved. A client that reopens the dashboard sends
 * its own, which include all later changes.
 */
function addOpeningFields(
  call: SignedInCall,
  openingFields: SampleDashboard["openingFields"],
): SignedInCall {
  const { fields } = call;
  // Add the locked filters last, because the saved filters replace those in the request.
  return fields.action === "update"
    ? call
    : addStoredFilters({ ...call, fields: { ...fields, ...openingFields } });
}

/** Clients identify a dashboard by its id, by its path, or only by its name. */
function findDashboard({ state, fields }: SignedInCall) {
  const { id, path, dashboardFile, sharedDashboardFile, dashboard: name } = fields;
  const file = dashboardFile ?? sharedDashboardFile ?? path;
  const fullPath = file && normalizePath(file.replace(/\.dash$/i, ""));
  const endOfPath = name && normalizePath(name);
  return state.catalogue.dashboards.find((candidate) => {
    if (fullPath) return candidate.path === fullPath;
    return endOfPath ? candidate.path.endsWith(endOfPath) : candidate.id === id;
  });
}

/** Copies the open dashboard, or one of its widgets, into a new dashboard that the user can explore. */
function spawn(call: SignedInCall): unknown {
  const source =
    call.state.openDashboards.get(call.fields.sid ?? "")?.dashboard ?? findDashboard(call);
  const { widgets, ...fields } = call.fields;
  const { company } = call.state;
  const saved = {
    ...readDatesAndPrices(company, fields),
    ...(source && { parameters: readSavedParameters(company, source.makeContent(), call.fields) }),
  };
  const spawned = makeExploredDashboard(
    source,
    Number(fields.widgetId ?? Number.NaN),
    widgets,
    saved,
  );
  return openWithNewHandle({ ...call, fields }, spawned);
}

function openWithNewHandle(call: SignedInCall, opened: OpenedDashboard): unknown {
  const { fields, session, state } = call;
  const sid = crypto.randomUUID();
  state.openDashboards.set(sid, { dashboard: opened, fields });
  const answer = openDashboard(getCompanyForUser(call), opened, {
    ...makeDashboardRequest(call, opened),
    sid,
  });
  const inCatalogue = state.catalogue.dashboards.find(({ id }) => id === opened.id);
  const favorite = inCatalogue !== undefined && isFavorite(call, inCatalogue);
  return { ...answer, favorite, userFilterSets: describeFilterSets(session) };
}

function update(call: SignedInCall): unknown {
  const { state } = call;
  const { sid } = call.fields;
  if (call.fields.subAction === "offlineSync") return describeForOffline(call);
  // An update without a `sid` opens the dashboard, with the widget states from the request.
  if (!sid) return open(call);
  return withOpenDashboard(call, (company, opened, request) => {
    const previousFields = state.openDashboards.get(sid)?.fields;
    const fields = resolveMapSelection(company, opened, request);
    const fullRequest = { ...request, fields, previousFields };
    const changed = applyStoredChanges(opened, fields);
    const answer = updateDashboard(company, changed, fullRequest);
    // A refused request must not change anything.
    if (answer.errorMessage) return answer;
    const locked = readGlobalFilter(fields);
    if (locked) storeGlobalFilter(call, locked);
    state.openDashboards.set(sid, { dashboard: changed, fields });
    return answer;
  });
}

/** Describes a dashboard for a copy on the device, including the notes of its users. */
function describeForOffline(call: SignedInCall): unknown {
  return withOpenDashboard(call, (company, shown, request) => ({
    ...describeDashboardForDevice(company, shown, request),
    dashboardInfo: call.state.knowledge.getDashboardInformation(shown.id, nameOf(shown.path)),
  }));
}

/** Returns the company's data with the collections by which this user can group widgets. */
function getCompanyForUser(call: SignedInCall): Company {
  const { company } = call.state;
  return {
    ...company,
    collectionDimensions: makeCollectionDimensions(company, listVisibleCollections(call)),
  };
}

/** Passes the client's open dashboard to `answer`, or returns an error message if there is none. */
function withOpenDashboard(
  call: SignedInCall,
  answer: (company: Company, dashboard: OpenedDashboard, request: DashboardRequest) => unknown,
): unknown {
  const { state, fields } = call;
  const { sid = "", id } = fields;
  const opened = state.openDashboards.get(sid)?.dashboard;
  // After a restart, the server no longer knows the handle, but the client continues with its open dashboard.
  const shown = opened && (!id || opened.id === id) ? opened : findDashboard(call);
  if (!shown) return { errorMessage: "This dashboard no longer exists." };
  return answer(getCompanyForUser(call), shown, { ...makeDashboardRequest(call, shown), sid });
}

/**
 * Saves the layout for the dashboard with the id from the request, even if the handle belongs to another one.
 */
function saveLayout({ state, fields }: SignedInCall): unknown {
  const id = fields.id ?? state.openDashboards.get(fields.sid ?? "")?.dashboard.id;
  const layout = parseJson(fields.layout);
  if (!id || !layout) return { errorMessage: "The layout could not be saved." };
  state.savedLayouts.set(id, layout);
  return { success: true };
}

/** Returns a key that opens the dashboard as it is now. */
function share({ state, fields }: SignedInCall): unknown {
  const opened = state.openDashboards.get(fields.sid ?? "");
  if (!opened) return refuse(404, "Please open the dashboard again before you share it.");
  // Clients recognise shared dashboards by this ending.
  const key = `${crypto.randomUUID()}.dash`;
  state.sharedDashboards.set(key, {
    ...opened.dashboard,
    ...makeSavedState(state.company, opened.dashboard, fields),
  });
  return { message: key };
}

function makeDashboardRequest(
  { baseUrl, state, session, fields }: SignedInCall,
  { id }: OpenedDashboard,
) {
  const features = Object.entries(session.dataSet.features);
  return {
    fields,
    mapService: `${baseUrl}/maps/wms`,
    features: Object.fromEntries(features.map(([name, value]) => [name, value === true])),
    savedLayout: state.savedLayouts.get(id),
    isStrict: session.dataSet.isStrict === true,
    hasOlderGrids: session.dataSet.hasOlderGrids === true,
    isAdvancedViewer: session.user.isAdvancedViewer,
    currencyId: session.user.currencyId,
    findByPath: (path: string) =>
      state.catalogue.dashboards.find((candidate) => candidate.path === path),
  };
}
