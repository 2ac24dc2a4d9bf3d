import type { Reporter, TestCase } from '@playwright/test/reporter';

/** Ends the journeys with the line "N passed, N failed". One that only passed when it was tried again has failed. */
export default class JourneyCount implements Reporter {
  private readonly journeys = new Set<TestCase>();
  private failures = 0;

  onTestEnd(journey: TestCase) {
    this.journeys.add(journey);
  }

  onError() {
    this.failures++;
  }

  async onExit() {
    const outcomes = [...this.journeys].map((journey) => journey.outcome());
    const passed = outcomes.filter((outcome) => outcome === 'expected').length;
    const failed = outcomes.filter((outcome) => outcome === 'unexpected' || outcome === 'flaky');
    console.log(`${passed} passed, ${failed.length + this.failures} failed`);
  }
}
