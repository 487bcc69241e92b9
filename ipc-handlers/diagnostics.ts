/*
 * Starts the product metrics and serves their preferences and usage events from that one instance,
 * so a changed choice and the events tracked after it meet in the same object.
 */
import { diagnostics } from '../common/contract/diagnostics.ts';
import { fieldsOf } from '../common/values/records.ts';
import { productMetrics } from '../lib/diagnostics/product-metrics.ts';
import { serve } from './serve.ts';

export const registerProductMetrics = () => {
  const metrics = productMetrics();
  metrics.start();
  return serve(diagnostics, {
    getDiagnosticsPreferences: () => metrics.preferences(),
    configureDiagnostics: (choice) => metrics.configure(choice),
    trackUsageEvent: (name, details) => metrics.track(name, fieldsOf(details)),
  });
};
