import type { DataSet, User } from "../dataSets.ts";
import { describeFilterSets } from "../filter-sets/filterSets.ts";
import { describeMapLayers } from "../maps/wms.ts";
import { type Call, type PublicRoutes, refuse } from "../routing.ts";
import type { Session } from "../ServerState.ts";
import { describeWidgetTypes } from "../widgets/charts/chartTypes.ts";
import { ADD_WIDGET_CONFIGS } from "../widgets/dialogs/analysisTypes.ts";
import { CUBES } from "../widgets/dialogs/grouping.ts";
import { parseJson, toFields } from "../widgets/json.ts";

export const authenticationRoutes: PublicRoutes = {
  "authentication/servers": ({ state }) => state.dataSets.map(({ name }) => name),
  "authentication/styleSettings": (call) =>
    findSelectedDataSet(call)?.styleSettings ?? refuse(400, "There is no such data set."),
  "authentication/login": signIn,
  "authentication/singleSignOn": startSingleSignOn,
};

function findSelectedDataSet({ state, fields }: Call): DataSet | undefined {
  return state.dataSets[Number(fields.serverIndex)];
}

function signIn(call: Call): unknown {
  const dataSet = findSelectedDataSet(call);
  if (!dataSet) return refuse(400, "There is no such data set.");
  const { username = "" } = call.fields;
  const user = dataSet.users.find(({ name }) => name === username.toLowerCase());
  if (!user) return refuseUser("User not found.");
  const refusal = checkCredentials(call, dataSet, user);
  if (refusal) return refusal;
  return {
    ...describeSession(
      call.state.startSession(dataSet, user),
      call.state.findHomeDashboardPath(user),
    ),
    // The name as the user has typed it, in upper or lower case.
    userInfo: { username },
    serverConfig: describeClientSettings(call, dataSet),
  };
}

function checkCredentials(call: Call, dataSet: DataSet, user: User): Response | undefined {
  if (call.fields.federatedUserInfo !== undefined) {
    return redeemTicket(call, dataSet)
      ? undefined
      : refuse(401, "This sign-in is no longer valid.");
  }
  if (dataSet.styleSettings.loginFederationSupport === "federatedonly") {
    return refuse(401, "Please use single sign-on.");
  }
  if (user.password === call.fields.password) return undefined;
  return refuseUser("Password not found. Please re-enter your password.");
}

/** Clients recognise these two texts, and show the same message for both. */
function refuseUser(error: string): Response {
  return Response.json({ error }, { status: 401 });
}

/**
 * A one-time password works once, and only for the identity for which it was issued. On a strict server, it
 * becomes invalid when another single sign-on starts.
 */
function redeemTicket({ state, fields, baseUrl }: Call, { isStrict }: DataSet): boolean {
  const oneTimePassword = fields.password ?? "";
  const ticket = state.tickets.get(oneTimePassword);
  state.tickets.delete(oneTimePassword);
  const identity = toFields(parseJson(fields.federatedUserInfo));
  return (
    ticket !== undefined &&
    !(isStrict && ticket.signInId !== state.latestSignInId) &&
    identity.federatedId === ticket.federatedId &&
    identity.authenticationServiceBaseUrl === `${baseUrl}/identity`
  );
}

/** Returns the address of the sign-in page, and the names of the parameters that it expects. */
function startSingleSignOn(call: Call): unknown {
  const dataSet = findSelectedDataSet(call);
  if (!dataSet) return refuse(400, "There is no such data set.");
  const { baseUrl } = call;
  // The client's page to which users return after the sign-in. Its host is in upper case, as administrators
  // may have entered it.
  const client = call.request.headers.origin ?? new URL(baseUrl).origin;
  const callbackUrl = `${client.toUpperCase()}/signed-in.html`;
  call.state.latestSignInId = crypto.randomUUID();
  return {
    singleSignOnParams: {
      orvaneAuthenticationServiceUrl: encodeURIComponent(`${baseUrl}/identity/sign-in`),
      dataSetKeyName: "dataSet",
      dataSetId: dataSet.id,
      requestedUrlKeyName: "returnTo",
      callbackUrl,
      logoutUrlKeyName: "logout",
      logoutUrl: callbackUrl,
      persistenceKeyName: "persistence",
      persistenceLocation: new URL(baseUrl).hostname,
      persistencePort: Number(new URL(baseUrl).port || 80),
      requestIdKeyName: "request",
      id: call.state.latestSignInId,
    },
  };
}

function describeClientSettings({ baseUrl }: Call, dataSet: DataSet): unknown {
  return {
    useEncryption: "disabled",
    verboseLogging: dataSet.hasDetailedLog ?? false,
    alerts: { unreadCountPollingIntervalSeconds: 60 },
    locConfig: { geoCubeId: 1, distanceUnit: "km", availableDistances: [50, 100, 250, 500, 1000] },
    locationMapLayers: describeMapLayers(baseUrl),
  };
}

function describeSession({ instanceId, dataSet, user }: Session, homePath: string): object {
  const cubes = CUBES.map(({ id, description }) => ({ id, description }));
  return {
    instanceId,
    apiVersion: dataSet.apiVersion,
    // Clients must accept a number as well as a text.
    engineVersion: 5.4,
    features: dataSet.features,
    categories: dataSet.categories,
    cubes,
    geoCubes: cubes.slice(0, 1),
    dashboardTypeMap: {},
    widgetTypeConfigs: describeWidgetTypes(dataSet.features.multiBy === true),
    addWidgetConfigs: ADD_WIDGET_CONFIGS,
    chartColorPalettes: [],
    userFilterSets: describeFilterSets({ dataSet, user }),
    isAdmin: user.isAdmin,
    isExplorer: user.isExplorer,
    dataSetId: dataSet.id,
    defaultDashboardPath: homePath,
    ...(dataSet.currencies.length > 0 && {
      currencies: dataSet.currencies,
      selectedCurrencyId: user.currencyId,
    }),
    ...(user.passwordResetMessage !== undefined && {
      passwordResetMsg: user.passwordResetMessage,
      requiresPasswordReset: user.requiresPasswordReset,
    }),
  };
}
