/**
 * Timeout for each step of an end-to-end test, in milliseconds. With a minute, a broken test fails soon; `.ci/run` sets
 * PATIENT_TESTS, because it must also pass on slow and busy machines.
 */
export const stepTimeout = process.env.PATIENT_TESTS ? 300_000 : 60_000
