/*
 * Builds lists of cloud icons. `aws` makes a picture of each file in three folders of an icon
 * package and derives label and tags from the file name alone. `cloudLogos` picks from logos that
 * its caller has already loaded. In both cases the drawing waits until `draw` is called.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { packageFile } from '../../base/packages.ts';
import type { StockPicture } from './StockPicture.ts';

/** What people call these services. */
const byOtherNames: Record<string, string> = {
  'Simple Storage Service': 'S3, S3 bucket, object storage, file storage',
  EC2: 'virtual machine, web server, application server',
  RDS: 'relational database, SQL database',
  'Elastic Load Balancing': 'load balancer, ELB, ALB',
  'Simple Queue Service': 'message queue',
  'Simple Notification Service': 'notifications',
  'Cloud Front': 'CloudFront, CDN, content delivery network',
  'Route 53': 'DNS',
  'Elasti Cache': 'ElastiCache, cache, Redis, Memcached',
  'Dynamo DB': 'DynamoDB',
  Cognito: 'sign in, login, authentication',
  Lambda: 'function, serverless',
  'Simple Email Service': 'mail, e-mail',
  'Cloud Watch': 'CloudWatch, monitoring, logs',
};

const folders = { 'architecture-service': 'Services', resource: 'Resources', 'architecture-group': 'Groups' };

export async function aws(): Promise<StockPicture[]> {
  // The first `..` takes away the file name, so this is the `icons` folder beside package.json.
  const root = join(packageFile('aws-icons/package.json'), '../icons');
  const lists = Object.entries(folders).map(async ([folder, category]) => {
    const files = await readdir(join(root, folder));
    return files.map((file): StockPicture => {
      const name = file.replace(/\.svg$/, '');
      const label = wordsIn(name);
      // The keys of `byOtherNames` must be spelled as the name stands here, after `wordsIn`:
      // "AmazonDynamoDB" arrives as "Dynamo DB", and the key "DynamoDB" would find nothing.
      const short = label.replace(/^(Amazon|AWS) /, '');
      // "AmazonSimpleQueueService.svg" gets the tags "SQS, Simple Queue Service, message queue".
      // Missing initials or other names are dropped, so no stray commas remain.
      const tags = [initialsOf(short), short, byOtherNames[short]].filter(Boolean).join(', ');
      return { name, label, category, tags, draw: () => readFile(join(root, folder, file), 'utf8') };
    });
  });
  // The order is that of `folders`, whichever folder is read first.
  return (await Promise.all(lists)).flat();
}

/** "AmazonRoute53" is "Amazon Route 53". */
const wordsIn = (name: string) =>
  name
    .replace(/([a-z])([A-Z])|([A-Z])([A-Z][a-z])|([a-z])(\d)/g, '$1$3$5 $2$4$6')
    .replace(/\bIo T\b/g, 'IoT')
    .replace(/([a-z])(and|for|cloud) /g, '$1 $2 ');

/** The initials of more than two words, as in "SQS". */
const initialsOf = (label: string) => {
  // Numbers and small words do not count: "Route 53" has one word here and "Training and
  // Certification" two, so neither gets initials.
  const words = label.split(' ').filter((word) => /^[A-Z]/.test(word));
  return words.length > 2 ? words.map((word) => word.charAt(0)).join('') : '';
};

/** What runs in any cloud, by the names of their logos. */
const everywhere = `docker-icon kubernetes helm envoy linkerd nginx consul vault-icon etcd redis postgresql mysql-icon mariadb-icon mongodb-icon
  cassandra couchdb neo4j sqlite influxdb-icon memcached elasticsearch kibana logstash kafka-icon rabbitmq-icon nats-icon spark hadoop airflow-icon
  snowflake-icon prometheus grafana datadog-icon sentry-icon opentelemetry-icon terraform-icon ansible jenkins gitlab github-icon argo-icon
  cloudflare-icon auth0-icon kong-icon openshift rancher-icon nodejs-icon java python react vue nextjs-icon spring-icon graphql linux-tux ubuntu debian`;

/** A provider's own logos come first. */
export function cloudLogos(logos: readonly StockPicture[], own: string): StockPicture[] {
  // The result follows the order of the list, not of the logos, and a name without a logo is left
  // out silently.
  const named = (list: string) => list.split(/\s+/).flatMap((name) => logos.filter((picture) => picture.name === name));
  // Works on a copy, since the same logos serve several packs. Only the label loses its ending:
  // "kafka-icon" is shown as "kafka" but keeps its name, on which its id is built.
  const labelled = (category: string) => (picture: StockPicture) => ({
    ...picture,
    category,
    label: picture.name.replace(/-(icon|tux)$/, '').replaceAll('-', ' '),
  });
  return [...named(own).map(labelled('Provider')), ...named(everywhere).map(labelled('Software'))];
}
