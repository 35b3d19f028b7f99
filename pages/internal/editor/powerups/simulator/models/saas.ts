/** A subscription over two years. */
export const saasModel = {
  title: 'SaaS growth with churn',
  description: 'Visitors become customers, and some of them leave again each month. Turn "Churn" to see what keeping them is worth.',
  parameters: [
    { id: 'visitors', label: 'Visitors a month', value: 20000, min: 2000, max: 60000, step: 1000, format: 'integer', group: 'Reach' },
    { id: 'growth', label: 'More visitors each month', value: 0.02, min: 0, max: 0.1, step: 0.005, format: 'percent', group: 'Reach' },
    { id: 'signup', label: 'Start a trial', value: 0.03, min: 0.005, max: 0.1, step: 0.005, format: 'percent', group: 'Reach' },
    { id: 'paid', label: 'Pay after the trial', value: 0.18, min: 0.02, max: 0.5, step: 0.01, format: 'percent', group: 'Reach' },
    { id: 'price', label: 'Price a month in $', value: 29, min: 5, max: 500, step: 1, format: '$', control: 'number', group: 'Plan' },
    { id: 'churn', label: 'Churn', value: 0.045, min: 0.005, max: 0.15, step: 0.005, format: 'percent', group: 'Plan' },
    { id: 'yearly', label: 'Offer a yearly plan', value: 0, control: 'toggle', group: 'Plan' },
  ],
  state: [
    { id: 'traffic', label: 'Visitors', init: 'visitors', format: 'integer' },
    { id: 'customers', label: 'Customers', init: 420, format: 'integer' },
  ],
  rules: [
    { target: 'traffic', expr: 'traffic * (1 + growth)' },
    { target: 'customers', expr: 'customers + joining - leaving' },
  ],
  derived: [
    { id: 'trials', label: 'Trials', expr: 'traffic * signup', format: 'integer' },
    { id: 'joining', label: 'New customers', expr: 'trials * paid', format: 'integer' },
    // A yearly plan is cheaper, and keeps a third of those who would leave.
    { id: 'leaving', label: 'Customers who leave', expr: 'customers * churn * (yearly ? 0.67 : 1)', format: 'integer' },
    { id: 'each', label: 'Revenue from each', expr: 'price * (yearly ? 0.88 : 1)', format: '$' },
    { id: 'revenue', label: 'Monthly revenue', expr: 'customers * each', format: '$' },
    { id: 'worth', label: 'Worth of a customer', expr: '0.8 * each * customers / max(1, leaving)', format: '$' },
  ],
  time: { steps: 24, unit: 'month' },
  layout: { columns: 4, controls: 'right' },
  views: [
    { type: 'metric', title: 'Monthly revenue', value: 'revenue' },
    { type: 'metric', title: 'Customers', value: 'customers' },
    { type: 'metric', title: 'Leave each month', value: 'leaving' },
    { type: 'metric', title: 'Worth of a customer', value: 'worth' },
    { type: 'area', title: 'Revenue', series: ['revenue'], span: 2 },
    { type: 'sensitivity', title: 'What churn does to the revenue', parameter: 'churn', metric: 'revenue', samples: 15, span: 2 },
    { type: 'funnel', title: 'From visit to customer', stages: ['traffic', 'trials', 'joining'] },
    { type: 'table', title: 'Month by month', columns: ['customers', 'joining', 'leaving', 'revenue'] },
  ],
};
