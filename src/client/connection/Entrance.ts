import { type Language, languageOf, loadTexts, type Texts } from "../../shared/text/texts.ts";
import { LoadMask } from "../../shared/ui/LoadMask.ts";
import { Messages } from "../../shared/ui/Messages.ts";
import type { Device } from "../device/Device.ts";
import { Connection } from "./Connection.ts";
import { Features } from "./Features.ts";
import { HelpSite } from "./HelpSite.ts";
import { HttpClient } from "./HttpClient.ts";
import { Server } from "./Server.ts";
import { ServerTheme } from "./ServerTheme.ts";
import { Sleep } from "./Sleep.ts";
import { AutomaticSignIn } from "./session/AutomaticSignIn.ts";
import { BiometricGate } from "./session/BiometricGate.ts";
import { CredentialStore } from "./session/Credentials.ts";
import { Session } from "./session/Session.ts";
import { SessionGuard } from "./session/SessionGuard.ts";
import { type User, UserStore } from "./User.ts";
import { Viewport } from "./Viewport.ts";

/** If the log was only "saved", the user has to send the file. */
export type LogDelivery = "sent" | "saved" | "failed";

/** Everything that the client has and can do before the user signs in. */
export class Entrance {
  readonly device: Device;
  readonly language: Language;
  readonly texts: Texts;
  readonly messages: Messages;
  readonly mask = new LoadMask();
  readonly viewport = new Viewport();
  readonly sleep: Sleep;
  readonly store: UserStore;
  readonly features = new Features();
  readonly connection: Connection;
  readonly server: Server;
  readonly credentials: CredentialStore;
  readonly biometrics: BiometricGate;
  readonly session: Session;
  readonly automaticSignIn: AutomaticSignIn;
  readonly guard: SessionGuard;
  /** Sends this device's log to support. Set by the logging feature. */
  sendLog: () => Promise<LogDelivery> = async () => "failed";

  private constructor(device: Device, language: Language, texts: Texts) {
    this.device = device;
    this.language = language;
    this.texts = texts;
    this.store = new UserStore(device);
    this.messages = new Messages(() => texts);
    this.sleep = new Sleep(device.life);
    const http = new HttpClient((request) => device.fetch(request), this.sleep);
    const { address } = device.page;
    this.connection = new Connection(http, texts, this.mask, this.messages, address);
    const theme = new ServerTheme(http, address, device.texts);
    const help = new HelpSite(this.connection, device.app.mobileHelpUrl);
    this.server = new Server(this.connection, this.store, this.features, theme, help);
    this.credentials = new CredentialStore(device.secrets);
    this.biometrics = new BiometricGate(device.biometrics, texts, this.messages, this.store);
    this.session = new Session(this);
    this.automaticSignIn = new AutomaticSignIn(this);
    this.guard = new SessionGuard(this);
  }

  static async open(device: Device): Promise<Entrance> {
    const language = languageOf(device.texts.getItem("appLanguage") ?? "");
    const entrance = new Entrance(device, language, await loadTexts(language));
    await entrance.#takeOverPassword();
    return entrance;
  }

  /**
   * Takes over a password that an older version stored, so that the user need not type it after an update.
   */
  async #takeOverPassword(): Promise<void> {
    const { userCredentialsStored, userName } = this.user;
    const { olderPassword: password } = this.store;
    if (!userCredentialsStored || password === "") return;
    await this.credentials.keep(this.server.key, { userName, password });
  }

  get user(): User {
    return this.store.user;
  }
}
