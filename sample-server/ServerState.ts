import { SentAlerts } from "./alerts/SentAlerts.ts";
import { Catalogue } from "./Catalogue.ts";
import type { Collections } from "./collections/Collections.ts";
import { makeSampleCollections } from "./collections/sampleCollections.ts";
import { type Company, makeCompany } from "./company/company.ts";
import type { Kept } from "./dashboards/keepState.ts";
import type { OpenedDashboard } from "./dashboards/open.ts";
import { makeDashboards } from "./dashboards/sampleDashboards.ts";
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

interface Ticket {
  readonly federatedId: string;
  /** The sign-in that it is for. */
  readonly request: string;
}

/** A dashboard with the fields of the request that has shown or changed it last. */
interface Opened {
  readonly dashboard: OpenedDashboard;
  readonly fields: ReceivedRequest["fields"];
}

/** All that one server remembers. */
export class ServerState {
  readonly dataSets = makeDataSets();
  readonly sessions = new Map<string, Session>();
  /** What the identity service has given out, by its one-time passwords. */
  readonly tickets = new Map<string, Ticket>();
  /** Names the single sign-on that was asked for last. */
  signInRequest = "";
  /** By `sid`. */
  readonly opened = new Map<string, Opened>();
  /** By the key that a link carries. */
  readonly shares = new Map<string, OpenedDashboard & Kept>();
  /** The last day with figures; undefined for the usual one. */
  today: string | undefined;
  /** What users have made of the layouts, by the ids of the dashboards. */
  readonly layouts = new Map<string, unknown>();
  /** Those that are open on large screens, by `sid`. */
  readonly viewerDashboards = new Map<string, OpenDashboard>();
  /** Where users have put widgets there, by the ids of the dashboards. */
  readonly viewerPlaces = new Map<string, Places>();
  readonly viewerTabs = new Map<string, TabPlaces>();
  readonly viewerContents = new Map<string, Contents>();
  /** What users have entered in grids, by the names of the columns for that. */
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

  /** What opens after a sign-in; nothing until a user has chosen it from the catalogue. */
  homePathOf({ homeId }: User): string {
    return this.#catalogue?.dashboards.find(({ id }) => id === homeId)?.path ?? "";
  }
}

/** By their last day. Four years of figures take a while to make, and nobody can change them. */
const companies = new Map<string | undefined, Company>();
