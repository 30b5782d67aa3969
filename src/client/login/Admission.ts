import { observeFields } from "../../shared/core/observeFields.ts";
import type { Entrance } from "../connection/Entrance.ts";
import type { StyleSettings } from "../connection/StyleSettings.ts";

/** How the chosen data set lets people in, and from what devices. */
export class Admission {
  readonly #entrance: Entrance;
  /** The device is rooted, and the data set admits no such device. Nothing else is shown from then on. */
  isRefused = false;

  constructor(entrance: Entrance) {
    this.#entrance = entrance;
    observeFields(this);
  }

  /** By name and password. */
  get offersPassword(): boolean {
    return ["", "disabled", "federatedandclassic"].includes(this.#federation);
  }

  /** Through the company's identity service. */
  get offersSingleSignOn(): boolean {
    return ["federatedonly", "federatedandclassic"].includes(this.#federation);
  }

  /** A fingerprint or face that is asked for each time allows no automatic sign-in. */
  get canRemember(): boolean {
    return this.#entrance.biometrics.state === "open";
  }

  async apply({ biometricLogin, preventRootedDevices }: StyleSettings): Promise<void> {
    const { biometrics, device } = this.#entrance;
    if (preventRootedDevices && device.rootDetector) {
      this.isRefused = await device.rootDetector.isRooted().catch(() => true);
    }
    await biometrics.setUp(biometricLogin);
  }

  get #federation(): string {
    const { settings } = this.#entrance.server;
    // Where nobody knows the ways in, each may be the only one.
    const known = settings && (settings.loginFederationSupport ?? "federatedandclassic");
    return known?.toLowerCase() ?? "";
  }
}
