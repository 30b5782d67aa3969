import { observeFields } from "../../shared/core/observeFields.ts";
import type { DataSetSettings } from "../connection/DataSetSettings.ts";
import type { Entrance } from "../connection/Entrance.ts";

/** Which ways to sign in the selected data set allows, and on which devices. */
export class SignInRules {
  readonly #entrance: Entrance;
  /** The device is rooted, and the data set forbids such devices. The client then shows only an error. */
  isDeviceRefused = false;

  constructor(entrance: Entrance) {
    this.#entrance = entrance;
    observeFields(this);
  }

  get offersPassword(): boolean {
    return ["", "disabled", "federatedandclassic"].includes(this.#federationSupport);
  }

  /** Whether users can sign in through the company's identity service. */
  get offersSingleSignOn(): boolean {
    return ["federatedonly", "federatedandclassic"].includes(this.#federationSupport);
  }

  /**
   * Whether the next start may sign in automatically. Not possible if the data set requires a fingerprint or
   * face.
   */
  get canRememberUser(): boolean {
    return this.#entrance.biometrics.state === "open";
  }

  async applySettings({ biometricLogin, preventRootedDevices }: DataSetSettings): Promise<void> {
    const { biometrics, device } = this.#entrance;
    if (preventRootedDevices && device.rootDetector) {
      this.isDeviceRefused = await device.rootDetector.isRooted().catch(() => true);
    }
    await biometrics.applyPolicy(biometricLogin);
  }

  get #federationSupport(): string {
    const { settings } = this.#entrance.server;
    // Without `loginFederationSupport`, offer all ways to sign in, because any of them may be the only one
    // that works.
    const known = settings && (settings.loginFederationSupport ?? "federatedandclassic");
    return known?.toLowerCase() ?? "";
  }
}
