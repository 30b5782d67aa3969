import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Messages } from "../../../shared/ui/Messages.ts";
import type { BiometricPrompt } from "../../device/Device.ts";
import type { UserStore } from "../User.ts";

const MUST_ENROLL = "You must enroll a fingerprint on your device in order to login.";

/** The fingerprint or face that some data sets ask for before a sign-in by password. */
export class BiometricGate {
  readonly #biometrics: BiometricPrompt | undefined;
  readonly #texts: Texts;
  readonly #messages: Messages;
  readonly #store: UserStore;
  #policy: string | undefined;
  /** Open to all, guarded by a prompt, or closed since the device can't show the one asked for. */
  state: "open" | "guarded" | "closed" = "open";

  constructor(
    biometrics: BiometricPrompt | undefined,
    texts: Texts,
    messages: Messages,
    store: UserStore,
  ) {
    this.#biometrics = biometrics;
    this.#texts = texts;
    this.#messages = messages;
    this.#store = store;
    observeFields(this);
  }

  /** Puts a data set's policy in force: "required", "when-supported", or none. */
  async setUp(policy: string | undefined): Promise<void> {
    this.#policy = policy;
    await this.checkAgain();
  }

  /** The user may have enrolled a finger meanwhile. */
  async checkAgain(): Promise<void> {
    const policy = this.#policy;
    const isAsked = policy && policy !== "disabled";
    const state = this.#biometrics && isAsked ? await check(this.#biometrics, policy) : "open";
    if (policy !== this.#policy) return;
    this.state = state;
    if (state !== "open") this.#endAutomaticSignIn();
  }

  /** Asks the user, if need be, and tells whether the sign-in may go on. */
  async pass(): Promise<boolean> {
    if (this.state === "closed") void this.#messages.alert("", MUST_ENROLL);
    if (this.state !== "guarded") return this.state === "open";
    return (await this.#biometrics?.prompt(this.#texts.BIOMETRICS_LOGIN_PROMPT)) === undefined;
  }

  /** The next start would come before anybody could be asked for a finger. */
  #endAutomaticSignIn(): void {
    if (this.#store.user.rememberMe) void this.#store.keep({ rememberMe: false });
  }
}

async function check(biometrics: BiometricPrompt, policy: string): Promise<BiometricGate["state"]> {
  const failure = await biometrics.check();
  if (failure === undefined) return "guarded";
  const isUnsupported = failure === "noHardware" || failure === "noSystemSupport";
  return policy !== "required" && isUnsupported ? "open" : "closed";
}
