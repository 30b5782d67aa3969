import { SentAlerts } from "./alerts/SentAlerts.ts";
import { Catalogue } from "./Catalogue.ts";
import type { Collections } from "./collections/Collections.ts";
import { makeSampleCollections } from "./collections/sampleCollections.ts";
import { type Company, makeCompany } from "./company/company.ts";
import type { OpenedDashboard } from "./dashboards/openDashboard.ts";
import { makeDashboards } from "./dashboards/sampleDashboards.ts";
import type { SavedState } from "./dashboards/savedState.ts";
import { type DataSet, makeDataSets, type User } from "./dataSets.ts";
import { ImageLibrary } from "./images/ImageLibrary.ts";
import { Knowledge } from "./knowledge/knowledge.ts";
import type { ReceivedRequest } from "./requests.ts";
import type { Contents } from "./viewer/dashboard/contents.ts";
import type { OpenDashboard } from "./viewer/dashboard/OpenDashboard.ts";
import type { Places } from "./viewer/dashboard/places.ts";
import type { TabPlaces } from "./viewer/dashboard/tabs.ts";
import { DynamicFilters } from "./viewer/dynamic-filters/DynamicFilters.ts";
import type { OwnFigures } from "./viewer/grids/ownFigures.ts";
import { Traces } from "./viewer/Traces.ts";

export interface Session {
  readonly instanceId: string;
  readonly dataSet: DataSet;
  readonly user: User;
}

interface SignInTicket {
  readonly federatedId: string;
  readonly signInId: string;
}

/** An open dashboard, and the fields of the last request that opened or changed it. */
interface DashboardHandle {
  readonly dashboard: OpenedDashboard;
  readonly fields: ReceivedRequest["fields"];
}

export class ServerState {
  readonly dataSets = makeDataSets();
  readonly sessions = new Map<string, Session>();
  /** The tickets that the identity service has issued, by their one-time passwords. */
  readonly tickets = new Map<string, SignInTicket>();
  latestSignInId = "";
  /** The dashboards that are open in phone clients, by `sid`. */
  readonly openDashboards = new Map<string, DashboardHandle>();
  /** Shared dashboards, by the key in their links. */
  readonly sharedDashboards = new Map<string, OpenedDashboard & SavedState>();
  /** The last day with figures. Undefined means `LATEST_DAY`. */
  today: string | undefined;
  /** The layouts that users have saved, by dashboard id. */
  readonly savedLayouts = new Map<string, unknown>();
  /** The dashboards that are open in the web viewer, by `sid`. */
  readonly viewerDashboards = new Map<string, OpenDashboard>();
  /** The positions and sizes that users have given to widgets in the web viewer, by dashboard id. */
  readonly viewerPositions = new Map<string, Places>();
  readonly viewerTabs = new Map<string, TabPlaces>();
  readonly viewerContents = new Map<string, Contents>();
  /** Figures that users have entered in grids, by the name of the column. */
  readonly ownFigures = new Map<unknown, OwnFigures>();
  readonly dynamicFilters = new DynamicFilters();
  readonly traces = new Traces();
  readonly images = new ImageLibrary();
  readonly knowledge = new Knowledge();
  readonly alerts = new SentAlerts(() => this.company);
  #catalogue: Catalogue | undefined;
  #collections: Collections | undefined;

  startSession(dataSet: DataSet, user: User): Session {
    const session = { instanceId: crypto.randomUUID(), dataSet, user };
    this.sessions.set(session.instanceId, session);
    return session;
  }

  get company(): Company {
    const company = companies.get(this.today) ?? makeCompany({ today: this.today });
    companies.set(this.today, company);
    return company;
  }

  get catalogue(): Catalogue {
    this.#catalogue ??= new Catalogue(makeDashboards(this.company));
    return this.#catalogue;
  }

  get collections(): Collections {
    this.#collections ??= makeSampleCollections(this.company);
    return this.#collections;
  }

  /** Returns the path of the dashboard that opens after the sign-in. Empty until the user has chosen one. */
  findHomeDashboardPath({ homeDashboardId }: User): string {
    return this.#catalogue?.dashboards.find(({ id }) => id === homeDashboardId)?.path ?? "";
  }
}

/**
 * The sample data, by the last day with figures. All servers share it, because creating four years of figures
 * takes a while.
 */
const companies = new Map<string | undefined, Company>();
