import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Messages } from "../../../shared/ui/Messages.ts";
import type { BiometricPrompt } from "../../device/Device.ts";
import type { UserStore } from "../User.ts";

/** Asks for the fingerprint or face that some data sets require before a sign-in by password. */
export class BiometricCheck {
  readonly #biometrics: BiometricPrompt | undefined;
  readonly #texts: Texts;
  readonly #messages: Messages;
  readonly #store: UserStore;
  #policy: string | undefined;
  /**
   * "guarded": before the sign-in, the user must show a fingerprint or face. "closed": the data set requires
   * this, but the device can't do it, so users can't sign in.
   */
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

  /** Applies the policy of a data set: "required", "when-supported", or none. */
  async applyPolicy(policy: string | undefined): Promise<void> {
    this.#policy = policy;
    await this.refreshState();
  }

  /** Checks whether the device can recognise the user, who may have set up a fingerprint by now. */
  async refreshState(): Promise<void> {
    const policy = this.#policy;
    const isCheckRequired = policy && policy !== "disabled";
    const state =
      this.#biometrics && isCheckRequired ? await determineState(this.#biometrics, policy) : "open";
    if (policy !== this.#policy) return;
    this.state = state;
    if (state !== "open") this.#disableAutomaticSignIn();
  }

  /** Asks for the fingerprint or face if necessary, and returns whether the sign-in may continue. */
  async verifyUser(): Promise<boolean> {
    if (this.state === "closed") void this.#messages.alert("", this.#texts.FINGERPRINT_REQUIRED);
    if (this.state !== "guarded") return this.state === "open";
    return (await this.#biometrics?.prompt(this.#texts.BIOMETRICS_LOGIN_PROMPT)) === undefined;
  }

  /** An automatic sign-in at the next start would skip the check of the fingerprint or face. */
  #disableAutomaticSignIn(): void {
    if (this.#store.user.rememberMe) void this.#store.update({ rememberMe: false });
  }
}

async function determineState(
  biometrics: BiometricPrompt,
  policy: string,
): Promise<BiometricCheck["state"]> {
  const failure = await biometrics.check();
  if (failure === undefined) return "guarded";
  const isUnsupported = failure === "noHardware" || failure === "noSystemSupport";
  return policy !== "required" && isUnsupported ? "open" : "closed";
}
