import java.io.BufferedReader;
import java.io.File;
import java.io.InputStreamReader;
import java.io.PrintStream;
import java.lang.reflect.Method;
import java.net.URL;
import java.net.URLClassLoader;
import java.nio.charset.StandardCharsets;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.HashMap;
import java.util.List;
import java.util.Locale;
import java.util.Map;
import java.util.logging.Handler;
import java.util.logging.LogRecord;
import java.util.logging.Logger;
import java.util.regex.Matcher;
import java.util.regex.Pattern;
import org.bukkit.Server;
import org.bukkit.command.CommandSender;
import org.bukkit.command.ConsoleCommandSender;
import org.bukkit.command.RemoteConsoleCommandSender;
import org.bukkit.entity.Player;
import org.bukkit.event.EventHandler;
import org.bukkit.event.Listener;
import org.bukkit.event.command.UnknownCommandEvent;
import org.bukkit.plugin.PluginManager;
import org.bukkit.plugin.java.JavaPlugin;

/**
 * A game server for a single plugin: loads its jar, takes lines such as "remote: summon pig" or "Bob: summon pig", and
 * prints the log and who reads what. It has the real server's habits that a plugin can stumble over.
 */
public final class PluginServer implements Server {
  private static final PrintStream OUT = new PrintStream(System.out, true, StandardCharsets.UTF_8);

  private interface Order {
    void run(Somebody sender, String label, String[] words) throws Exception;
  }

  private class Somebody implements CommandSender {
    final String name;
    final String place;
    final boolean isOperator;

    Somebody(String name, String place, boolean isOperator) {
      this.name = name;
      this.place = place;
      this.isOperator = isOperator;
    }

    @Override
    public String getName() {
      return name;
    }

    @Override
    public Server getServer() {
      return PluginServer.this;
    }

    @Override
    public void sendMessage(String message) {
      OUT.println(name + " reads: " + message);
    }
  }

  private final class Console extends Somebody implements ConsoleCommandSender {
    Console() {
      super("console", "0 0 0", true);
    }
  }

  private final class RemoteConsole extends Somebody implements RemoteConsoleCommandSender {
    RemoteConsole() {
      super("remote", "0 0 0", true);
    }
  }

  private final class Gamer extends Somebody implements Player {
    Gamer(String name, String place, boolean isOperator) {
      super(name, place, isOperator);
    }
  }

  private final Thread mainThread = Thread.currentThread();
  private final Map<String, Order> orders = new HashMap<>();
  private final List<Listener> listeners = new ArrayList<>();
  private final List<Gamer> players =
      List.of(
          new Gamer("alice", "1 1 1", false),
          new Gamer("Alice", "10 64 -3", true),
          new Gamer("Bob", "7 70 7", false));

  public static void main(String[] args) throws Exception {
    Logger log = Logger.getLogger("");
    log.removeHandler(log.getHandlers()[0]);
    log.addHandler(new Log());

    PluginServer server = new PluginServer();
    server.register("minecraft", "summon", (sender, label, words) -> {
      String what = String.join(" ", words);
      sender.sendMessage(sender.isOperator ? "Summoned " + what + " at " + sender.place : "You do not have permission");
    });
    // This game knows no rules any more.
    server.register("minecraft", "gamerule", (sender, label, words) -> {
      String line = label + " §c§n" + String.join(" ", words) + "§c§o<--[HERE]";
      server.refuse(sender, "§cIncorrect argument for command\n§7" + line);
    });
    server.register("game", "crash", (sender, label, words) -> {
      throw new Exception(words.length > 0 ? String.join(" ", words) : null);
    });
    server.load(new File(args[0]));

    BufferedReader lines = new BufferedReader(new InputStreamReader(System.in, StandardCharsets.UTF_8));
    for (String line = lines.readLine(); line != null; line = lines.readLine()) {
      OUT.println("> " + line);
      String[] parts = line.split(": ", 2);
      server.dispatchCommand(server.find(parts[0]), parts[1]);
    }
  }

  private void load(File jar) throws Exception {
    URLClassLoader loader = new URLClassLoader(new URL[] {jar.toURI().toURL()});
    String description = new String(loader.getResourceAsStream("plugin.yml").readAllBytes(), StandardCharsets.UTF_8);
    Class<?> main = loader.loadClass(valueOf("^main: (\\S+)$", description));
    JavaPlugin plugin = (JavaPlugin) main.getDeclaredConstructor().newInstance();
    plugin.init(this);
    plugin.onEnable();
    String name = valueOf("^name: (\\w+)$", description);
    register(name, valueOf("^commands:\n  (\\w+):$", description), (sender, label, words) -> {
      // The usage text, in which the server also takes "<command>" for the name.
      if (!plugin.onCommand(sender, null, label, words)) sender.sendMessage("/" + label);
    });
  }

  private static String valueOf(String pattern, String description) {
    Matcher matcher = Pattern.compile(pattern, Pattern.MULTILINE).matcher(description);
    if (!matcher.find()) throw new IllegalArgumentException("plugin.yml has no " + pattern);
    return matcher.group(1);
  }

  private void register(String owner, String name, Order order) {
    orders.put(name, order);
    orders.put(owner.toLowerCase(Locale.ENGLISH) + ":" + name, order);
  }

  private CommandSender find(String name) {
    if (name.equals("console")) return new Console();
    if (name.equals("remote")) return new RemoteConsole();
    return players.stream().filter(player -> player.name.equals(name)).findAny().orElseThrow();
  }

  @Override
  public List<? extends Player> getOnlinePlayers() {
    return players;
  }

  @Override
  public PluginManager getPluginManager() {
    return (listener, plugin) -> listeners.add(listener);
  }

  /** A command that can't be read is no failure, and only its sender reads of it. */
  private void refuse(Somebody sender, String reason) throws Exception {
    UnknownCommandEvent event =
        new UnknownCommandEvent() {
          @Override
          public String getMessage() {
            return reason;
          }
        };
    for (Listener listener : listeners) {
      for (Method method : listener.getClass().getMethods()) {
        if (method.isAnnotationPresent(EventHandler.class)) method.invoke(listener, event);
      }
    }
    sender.sendMessage(reason.replaceAll("§.", "").replace("\n", " / "));
  }

  @Override
  public boolean dispatchCommand(CommandSender sender, String line) {
    if (Thread.currentThread() != mainThread) throw new IllegalStateException("Not on the main thread: " + line);
    String[] words = line.split(" +");
    String label = words[0].toLowerCase(Locale.ENGLISH);
    Order order = orders.get(label);
    if (order == null) {
      sender.sendMessage("Unknown or incomplete command");
      return false;
    }
    try {
      order.run((Somebody) sender, label, Arrays.copyOfRange(words, 1, words.length));
    } catch (Exception failure) {
      throw new IllegalStateException("Unhandled exception executing " + line, failure);
    }
    return true;
  }

  private static final class Log extends Handler {
    @Override
    public void publish(LogRecord entry) {
      OUT.println("[" + entry.getLoggerName() + "] " + entry.getMessage());
      if (entry.getThrown() != null) OUT.println(entry.getThrown());
    }

    @Override
    public void flush() {}

    @Override
    public void close() {}
  }
}
