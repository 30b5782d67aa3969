import { observeFields } from "../../shared/core/observeFields.ts";
import type { DataSetSettings } from "../connection/DataSetSettings.ts";
import type { Entrance } from "../connection/Entrance.ts";

/** How users may sign in to the chosen data set, and from which devices. */
export class SignInRules {
  readonly #entrance: Entrance;
  /** The device is rooted, which the data set doesn't allow. The client then shows nothing else. */
  isDeviceRefused = false;

  constructor(entrance: Entrance) {
    this.#entrance = entrance;
    observeFields(this);
  }

  get offersPassword(): boolean {
    return ["", "disabled", "federatedandclassic"].includes(this.#federation);
  }

  /** Through the company's identity service. */
  get offersSingleSignOn(): boolean {
    return ["federatedonly", "federatedandclassic"].includes(this.#federation);
  }

  /** If the data set requires a fingerprint or face at each start, there is no automatic sign-in. */
  get canRememberUser(): boolean {
    return this.#entrance.biometrics.state === "open";
  }

  async apply({ biometricLogin, preventRootedDevices }: DataSetSettings): Promise<void> {
    const { biometrics, device } = this.#entrance;
    if (preventRootedDevices && device.rootDetector) {
      this.isDeviceRefused = await device.rootDetector.isRooted().catch(() => true);
    }
    await biometrics.applyPolicy(biometricLogin);
  }

  get #federation(): string {
    const { settings } = this.#entrance.server;
    // If the settings don't name the ways to sign in, offer all of them. Any of them may be the only one.
    const known = settings && (settings.loginFederationSupport ?? "federatedandclassic");
    return known?.toLowerCase() ?? "";
  }
}
