import {
  type Language,
  loadTexts,
  type Texts,
  toSupportedLanguage,
} from "../../shared/text/texts.ts";
import { LoadMask } from "../../shared/ui/LoadMask.ts";
import { Messages } from "../../shared/ui/Messages.ts";
import type { Device } from "../device/Device.ts";
import { BackgroundMonitor } from "./BackgroundMonitor.ts";
import { Connection } from "./Connection.ts";
import { Features } from "./Features.ts";
import { HelpSite } from "./HelpSite.ts";
import { HttpClient } from "./HttpClient.ts";
import { MainPageState } from "./MainPageState.ts";
import { Server } from "./Server.ts";
import { ServerTheme } from "./ServerTheme.ts";
import { AutomaticSignIn } from "./session/AutomaticSignIn.ts";
import { BiometricCheck } from "./session/BiometricCheck.ts";
import { CredentialStore } from "./session/Credentials.ts";
import { Session } from "./session/Session.ts";
import { SessionGuard } from "./session/SessionGuard.ts";
import { type User, UserStore } from "./User.ts";

/** "saved" means that the device can't send the log, so the user must send the saved file. */
export type LogDelivery = "sent" | "saved" | "failed";

/** Everything that the client needs before the user signs in or works offline. */
export class Entrance {
  readonly device: Device;
  readonly language: Language;
  readonly texts: Texts;
  readonly messages: Messages;
  readonly mask = new LoadMask();
  readonly mainPage = new MainPageState();
  readonly background: BackgroundMonitor;
  readonly userStore: UserStore;
  readonly features = new Features();
  readonly connection: Connection;
  readonly server: Server;
  readonly credentials: CredentialStore;
  readonly biometrics: BiometricCheck;
  readonly session: Session;
  readonly automaticSignIn: AutomaticSignIn;
  readonly guard: SessionGuard;
  /** Sends this device's log to support. `Logging` sets this function. */
  sendLog: () => Promise<LogDelivery> = async () => "failed";

  private constructor(device: Device, language: Language, texts: Texts) {
    this.device = device;
    this.language = language;
    this.texts = texts;
    this.userStore = new UserStore(device);
    this.messages = new Messages(() => texts);
    this.background = new BackgroundMonitor(device.lifecycle);
    const http = new HttpClient((request) => device.fetch(request), this.background);
    const { address } = device.page;
    this.connection = new Connection(http, texts, this.mask, this.messages, address);
    const theme = new ServerTheme(http, address, device.textStorage);
    const help = new HelpSite(this.connection, device.app.mobileHelpUrl);
    this.server = new Server(this.connection, this.userStore, this.features, theme, help);
    this.credentials = new CredentialStore(device.secrets);
    this.biometrics = new BiometricCheck(device.biometrics, texts, this.messages, this.userStore);
    this.session = new Session(this);
    this.automaticSignIn = new AutomaticSignIn(this);
    this.guard = new SessionGuard(this);
  }

  static async open(device: Device): Promise<Entrance> {
    const language = toSupportedLanguage(device.textStorage.getItem("appLanguage") ?? "");
    const entrance = new Entrance(device, language, await loadTexts(language));
    await entrance.#migrateOlderPassword();
    return entrance;
  }

  /**
   * Encrypts a password that an older version stored, so that the user need not type it again after an
   * update.
   */
  async #migrateOlderPassword(): Promise<void> {
    const { userCredentialsStored, userName } = this.user;
    const { olderPassword: password } = this.userStore;
    if (!userCredentialsStored || password === "") return;
    await this.credentials.save(this.server.dataSetKey, { userName, password });
  }

  get user(): User {
    return this.userStore.user;
  }
}
