import { makeAutoObservable } from "mobx";
import type { BiometricPrompt } from "../device/Device.ts";
import type { Texts } from "../text/texts.ts";
import type { Messages } from "../ui/Messages.ts";

const MUST_ENROLL = "You must enroll a fingerprint on your device in order to login.";

/** The fingerprint or face that some data sets ask for before a sign-in by password. */
export class BiometricGate {
  readonly #biometrics: BiometricPrompt | undefined;
  readonly #texts: Texts;
  readonly #messages: Messages;
  #isMissing = false;
  /** Guards the sign-in. There is then no automatic one. */
  isInForce = false;

  constructor(biometrics: BiometricPrompt | undefined, texts: Texts, messages: Messages) {
    this.#biometrics = biometrics;
    this.#texts = texts;
    this.#messages = messages;
    makeAutoObservable(this, {}, { autoBind: true });
  }

  /** Puts a data set's policy in force: "required", "when-supported", or none. */
  async setUp(policy: string | undefined): Promise<void> {
    this.isInForce = false;
    this.#isMissing = false;
    if (!this.#biometrics || !policy || policy === "disabled") return;
    const failure = await this.#biometrics.check();
    this.isInForce = failure === undefined;
    const isUnsupported = failure === "noHardware" || failure === "noSystemSupport";
    this.#isMissing = failure !== undefined && (policy === "required" || !isUnsupported);
  }

  /** Asks the user, if need be, and tells whether the sign-in may go on. */
  async pass(): Promise<boolean> {
    if (this.#isMissing) {
      void this.#messages.alert("", MUST_ENROLL);
      return false;
    }
    if (!this.isInForce) return true;
    return (await this.#biometrics?.prompt(this.#texts.BIOMETRICS_LOGIN_PROMPT)) === undefined;
  }
}
